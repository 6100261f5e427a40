import { type AppDatabase, queryAll } from '../../../core/database'
import { localDateOf, startOfDay } from '../../../group/days'
import { addDaysToKey } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import type { WaitingLinkRequest } from './inbox'

/**
 * A treasurer may have seen the money in the bank and noted it by hand before she accepts the resident's proof of it:
 * what that pays then never came.
 */
export function notedTransferText(
  db: AppDatabase,
  { memberId, memberCode, at }: WaitingLinkRequest,
): string | undefined {
  if (!memberId || Number.isNaN(Date.parse(at))) return
  const dayBefore = addDaysToKey(localDateOf(db, at), -1)
  const amounts = listTransfers(db, memberId, startOfDay(db, dayBefore)).map(formatRupiah)
  if (amounts.length === 0) return
  return `Transfer ${amounts.join(' dan ')} dari ${memberCode} sudah dicatat. Uang yang sama jangan dicatat dua kali.`
}

/** One for several bills is recorded under one key, bill by bill. */
const listTransfers = (db: AppDatabase, memberId: string, since: string): number[] =>
  queryAll<{ amount: number }>(
    db,
    `WITH taken AS (
       SELECT p.amount_idr, p.method, p.at, p.sale_id, replace(s.idempotency_key, p.invoice_id, '') AS act
       FROM vivov_members m CROSS JOIN bill_invoices i ON i.schedule_id = m.schedule_id
       CROSS JOIN bill_payments p ON p.invoice_id = i.id JOIN sales s ON s.id = p.sale_id
       WHERE m.id = ?1
       UNION ALL SELECT g.amount_idr, p.method, g.at, g.sale_id, g.id
       FROM vivov_contributions g JOIN payments p ON p.sale_id = g.sale_id WHERE g.member_id = ?1)
     SELECT sum(amount_idr) AS amount FROM taken JOIN sales s ON s.id = sale_id
     WHERE method IN ('TRANSFER', 'QRIS') AND taken.at >= ?2 AND s.status = 'COMPLETED' AND s.refunded_total = 0
     GROUP BY act ORDER BY min(taken.at)`,
    [memberId, since],
  ).map(({ amount }) => amount)
