import { BarrierNotice } from '../../../../page/rows/barrier-notice'
import type { Barrier } from '../../../../shared/barriers'
import { announce } from '../../../../shared/labels/community'
import { openSync } from '../../../../sync/screens/sync-screen'

/** Where the residents' pages can't tell them of an announcement. */
export const OnlyByWhatsApp = (props: { barrier: Barrier; urgent: boolean; testId: string }) => (
  <BarrierNotice {...props} title={announce.onlyByWhatsApp} onSwitchOn={openSync} />
)
