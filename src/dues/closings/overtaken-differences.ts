import { isOfUndoneRecord } from '../../cash/differences/caused-differences'
import type { AppDatabase } from '../../core/database'
import { newInvalidError } from '../../shared/errors'
import { gapsExplainedSince } from './cash-counts'
import type { VivovClosing } from './closings'

/**
 * The books may have learnt what made a count differ: what was noted by mistake is cancelled, or a forgotten expense is
 * noted. A report that was sent before would take the same money out a second time, so it must be made anew: then the
 * treasurer is asked. Too much explains nothing here, as members pay the same sums every day. Who was asked beside an
 * expense of that sum, and has sent the report all the same, isn't asked about the next one: some come every week.
 */
export function refuseOvertakenDifference(db: AppDatabase, { work }: VivovClosing): void {
  const { measured = {}, sentAt } = work
  for (const [accountId, { amount, sum, at }] of Object.entries(measured)) {
    const difference = amount - sum
    const since = sentAt ?? at
    if (difference === 0) continue
    if (isOfUndoneRecord(db, { accountId, countedAt: at, difference }, since))
      throw newInvalidError(
        'Selisih kas di laporan ini berasal dari catatan yang sudah dibatalkan. Tekan "Minta perbaiki", lalu kirim lagi.',
      )
    const isExplained = (from: string, before?: string) =>
      gapsExplainedSince(db, accountId, from, before).includes(difference)
    if (difference < 0 && isExplained(since) && !isExplained(at, since))
      throw newInvalidError(
        'Kekurangan kas di laporan ini sudah dicatat sebagai uang keluar. Tekan "Minta perbaiki", lalu kirim lagi.',
      )
  }
}
