import { isOfUndoneRecord } from '../../cash/differences/caused-differences'
import type { AppDatabase } from '../../core/database'
import { newInvalidError } from '../../shared/errors'
import type { VivovClosing } from './closings'

/**
 * What was noted by mistake makes a count differ, and leaves the books once it is cancelled. A report that was sent before
 * would take the same money out a second time, so it must be made anew: then the treasurer is asked.
 */
export function refuseCancelledDifference(db: AppDatabase, { work }: VivovClosing): void {
  const { measured = {}, sentAt } = work
  for (const [accountId, { amount, sum, at }] of Object.entries(measured)) {
    const count = { accountId, countedAt: at, difference: amount - sum }
    if (amount !== sum && isOfUndoneRecord(db, count, sentAt ?? at))
      throw newInvalidError(
        'Selisih kas di laporan ini berasal dari catatan yang sudah dibatalkan. Tekan "Minta perbaiki", lalu kirim lagi.',
      )
  }
}
