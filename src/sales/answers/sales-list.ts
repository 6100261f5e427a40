/*
 * Lists sales with a short description each, newest first, and adds up their totals and refunds.
 * An empty query keeps to the chosen period; any other query sets the period aside and matches
 * sale numbers, notes, customers and receipt numbers. The rows are limited to the outlets the user
 * may see. The sums are taken from the rows fetched, not from a query of their own.
 */
import { restrictedLocationIds } from '../../access/outlet-scope'
import { type AppDatabase, queryAll } from '../../core/database'
import { findDefaultLocationId } from '../../core/device-location'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { appClock, formatUtcTimestamp } from '../../core/time'
import { inTheseBooks } from '../../group/group-kind'
import { formatShortDateTime } from '../../shared/dates'
import { labelOf } from '../../shared/labels/label-of'
import { paymentMethods } from '../../shared/labels/payments'
import { formatRupiah } from '../../shared/money'
import { textSearch, withoutHiddenMarks } from '../../shared/text'

export type SalesPeriod = 'today' | 'yesterday' | 'week' | 'month'

/** The summary too covers no more than these. */
const MOST_ROWS = 300

/** A search looks at all days: what was noted wrongly may come to light months later. */
export function loadSalesList(context: ServiceContext, period: SalesPeriod, query: string) {
  // Trimmed first, so a query of blanks counts as none and the period still applies.
  const sales = salesListRows(context, period, withoutHiddenMarks(query).trim())
  // Voided sales stay in the list but add nothing to the sums.
  const completed = sales.filter(({ status }) => status === 'COMPLETED')
  return {
    total: completed.reduce((sum, sale) => sum + sale.grand_total, 0),
    refunded: completed.reduce((sum, sale) => sum + sale.refunded_total, 0),
    rows: sales.map(sale => ({
      id: sale.id,
      number: sale.number,
      total: sale.grand_total,
      state: stateOf(sale),
      detail: describeSale(sale),
    })),
  }
}

type ListedSale = Pick<Row<'sales'>, 'id' | 'number' | 'at' | 'status' | 'grand_total' | 'refunded_total'> & {
  name: string | null
  methods: string | null
  unverified: number
}

/** Receipts are searched only for what may be the number of one: that takes as long as all the rest. */
function salesListRows({ db, user }: ServiceContext, period: SalesPeriod, query: string): ListedSale[] {
  // Null means no restriction, and the SQL then skips the outlet test.
  const scope = restrictedLocationIds(db, user.id)
  const payers = query ? customersNamed(db, query) : []
  // The array fills ?1 to ?6 in order, and the first entry spreads into two bounds. In a search
  // the upper bound is '~', which sorts after digits, so no timestamp reaches it. Without a query
  // ?3 is '%%', which matches any number. The GLOB asks for three digits in a row, so '%12%' skips
  // bill_payments. The plus before verification_status keeps SQLite from using an index for that
  // term. A sale without a location counts under the default one.
  return queryAll(
    db,
    `SELECT s.id, s.number, s.at, s.status, s.grand_total, s.refunded_total, coalesce(c.name, u.name) AS name,
       (SELECT group_concat(p.method) FROM payments p WHERE p.sale_id = s.id) AS methods,
       (SELECT count(*) FROM payments p WHERE p.sale_id = s.id AND +p.verification_status IN ('PENDING', 'MISMATCH')) AS unverified
     FROM sales s LEFT JOIN users u ON u.id = s.user_id LEFT JOIN customers c ON c.id = s.customer_id
     WHERE s.at >= ?1 AND s.at < ?2 AND (s.number LIKE ?3 OR s.note LIKE ?3
         OR s.customer_id IN (SELECT value FROM json_each(?6))
         OR s.id IN (SELECT sale_id FROM bill_payments WHERE ?3 GLOB '*[0-9][0-9][0-9]*' AND number LIKE ?3))
       AND ${inTheseBooks(db, 's.location_id')}
       AND (?4 IS NULL OR coalesce(s.location_id, ?5) IN (SELECT value FROM json_each(?4)))
     ORDER BY s.at DESC, s.rowid DESC LIMIT ${MOST_ROWS}`,
    [
      ...(query ? ['', '~'] : salesPeriodBounds(period)),
      `%${query}%`,
      scope ? JSON.stringify(scope) : null,
      findDefaultLocationId(db) ?? '',
      JSON.stringify(payers),
    ],
  )
}

function customersNamed(db: AppDatabase, query: string): string[] {
  // Names are matched in memory by textSearch, not by LIKE; the ids then go into the query as a
  // JSON array.
  const isFound = textSearch(query)
  const customers = queryAll<{ id: string; name: string }>(db, 'SELECT id, name FROM customers')
  return customers.filter(({ name }) => isFound(name)).map(({ id }) => id)
}

/** By the phone's calendar: from the first instant to before the second. */
function salesPeriodBounds(period: SalesPeriod): string[] {
  const now = appClock()
  const today = now.getDate()
  // Day numbers may leave the month, since Date rolls them over: on 1 March yesterday is [0, 1],
  // and day 0 is the last of February. On the 10th, week is [4, 11], seven days with today.
  const days = {
    today: [today, today + 1],
    yesterday: [today - 1, today],
    week: [today - 6, today + 1],
    month: [1, today + 1],
  }
  return days[period].map(day => formatUtcTimestamp(new Date(now.getFullYear(), now.getMonth(), day)))
}

function stateOf({ status, refunded_total }: ListedSale): 'voided' | 'refunded' | 'whole' {
  if (status === 'VOIDED') return 'voided'
  return refunded_total > 0 ? 'refunded' : 'whole'
}

function describeSale(sale: ListedSale): string {
  // group_concat joins with commas, hence the split. The Set shows a method used twice only once,
  // and a sale without payments gives an empty text that the filter drops.
  const methods = sale.methods?.split(',').map(method => labelOf(paymentMethods, method))
  const fate = { voided: 'dibatalkan', refunded: `diretur ${formatRupiah(sale.refunded_total)}`, whole: '' }
  return [
    formatShortDateTime(sale.at),
    sale.name ?? '-',
    [...new Set(methods)].join(' + '),
    sale.unverified > 0 && 'perlu cek',
    fate[stateOf(sale)],
  ]
    .filter(Boolean)
    .join(' · ')
}
