import DraftIcon from 'icon:edit_note'
import LockIcon from 'icon:lock'
import type { ClosingStage } from '../answers/closing-state'

/** The badge of a row that tells how far a closing has come. */
export const stageSign = (stage: ClosingStage) =>
  stage === 'published' ? ({ icon: <LockIcon />, iconTone: 'success' } as const) : { icon: <DraftIcon /> }
