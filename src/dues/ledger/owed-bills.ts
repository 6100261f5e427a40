import { GIVEN_BACK } from '../../billing/invoices'
import type { AppDatabase } from '../../core/database'
import { groupKindWords, inTheseBooks } from '../../group/group-kind'
import { formatBillPeriod } from '../../shared/bill-periods'

/** A condition on the bills `i`: payments are taken for them. */
export const PAYABLE = "i.status IN ('ISSUED', 'PART')"

/** Of a collection that was cancelled. */
const CALLED_OFF = `(i.period, i.location_id) IN (SELECT '${formatBillPeriod({ kind: 'campaign', code: '' })}' || code, location_id
  FROM vivov_campaigns WHERE status = 'BATAL' AND deleted_at IS NULL)`

/**
 * A condition on the bills `i`: what they lack is owed. Whatever asks for money, reminds of it or adds it up goes by
 * this, or by a row's `isOwed`. What nobody owes can still be paid, from the bill's own page.
 */
export const OWED = `${PAYABLE} AND NOT ${GIVEN_BACK} AND NOT ${CALLED_OFF}`

/**
 * A condition on the drafts `i`. Where nobody was billed on purpose, as in a month without play, the closing has said so:
 * what was there when the last month's report came out is neither forgotten nor among the months that are paid ahead.
 */
export const leftUnbilled = (db: AppDatabase): string => `EXISTS (SELECT 1 FROM (
  SELECT max(period) AS period, published_at AS at FROM vivov_closings
  WHERE kind = 'BULAN' AND status = 'TERBIT' AND deleted_at IS NULL AND ${inTheseBooks(db, 'location_id')}) report
  WHERE i.period <= report.period AND i.created_at < report.at)`

/** A condition on a bill's contact `c` and its member `m`: who owes it has left. */
export const OF_FORMER = 'c.id <> (SELECT coalesce(merged_into, id) FROM customers WHERE id = m.customer_id)'

/** "warga sebelumnya", where no name is known or may stand. */
export const formerPayerWord = (db: AppDatabase): string =>
  `${groupKindWords(db).payer.toLowerCase()} sebelumnya`
