import { type AppDatabase, queryAll } from '../../core/database'
import { newInvalidError } from '../../shared/errors'
import { totalOf } from '../../shared/numbers'
import type { VivovClosing } from './closings'

/**
 * What was noted by mistake makes a count differ, and leaves the books once it is cancelled. A report that was sent before
 * would take the same money out a second time, so it must be made anew: then the treasurer is asked.
 */
export function refuseCancelledDifference(db: AppDatabase, { work }: VivovClosing): void {
  const { measured = {}, sentAt } = work
  for (const [accountId, { amount, sum, at }] of Object.entries(measured)) {
    if (amount === sum) continue
    const cancelled = cancelledSince(db, accountId, sentAt ?? at, at)
    if ([...cancelled, totalOf(cancelled)].includes(amount - sum))
      throw newInvalidError(
        'Selisih kas di laporan ini berasal dari catatan yang sudah dibatalkan. Tekan "Minta perbaiki", lalu kirim lagi.',
      )
  }
}

/** By what the cancellation of payments and expenses that are older than the count has changed the account. */
const cancelledSince = (db: AppDatabase, accountId: string, since: string, countedAt: string): number[] =>
  queryAll<{ change: number }>(
    db,
    `SELECT iif(t.direction = 'IN', t.amount, -t.amount) AS change FROM account_transactions t
     LEFT JOIN refunds r ON r.id = t.ref_id LEFT JOIN sales s ON s.id = r.sale_id
     LEFT JOIN expenses e ON e.id = t.ref_id
     WHERE t.account_id = ?1 AND t.at > ?2 AND t.ref_type IN ('refund', 'expense_void') AND coalesce(s.at, e.at) <= ?3`,
    [accountId, since, countedAt],
  ).map(({ change }) => change)
