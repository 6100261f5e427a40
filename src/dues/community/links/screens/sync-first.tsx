import { BarrierNotice } from '../../../../page/rows/barrier-notice'
import type { Barrier } from '../../../../shared/barriers'
import { linkTexts } from '../../../../shared/labels/community'
import { openSync } from '../../../../sync/screens/sync-screen'

/** Stands where an address of the residents' pages would. */
export const SyncFirst = (props: { barrier: Barrier; testId: string }) => (
  <BarrierNotice {...props} onSwitchOn={openSync}>
    {linkTexts.syncFirst}
  </BarrierNotice>
)
