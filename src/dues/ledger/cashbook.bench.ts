/*
 * Times the cash book service against bare SQL on one database that both runs share. The four
 * statements are prepared once, outside the timed functions, so the first result is a floor
 * against which to read what the service spends on building entries, leaving out undone ones and
 * sorting.
 */
import { bench, describe } from 'vitest'
import { startOfDay } from '../../group/days'
import { aNeighbourhood } from '../../testing/neighbourhood'
import { computeVivovBalances } from './balances'
import { listCashBookEntries } from './cash-book'

// 1,000 houses with three years of payments. The first line is SQLite alone: it reads the year's movements and
// their shares, and adds up all others.

const { db } = await aNeighbourhood()
/**
 * The second bound is the first instant after the year, because the queries ask for at < ?. It
 * matches the service's last day, 2026-12-31, which spanOf turns into the start of 2027-01-01.
 */
const year = ['2026-01-01', '2027-01-01'].map(day => startOfDay(db, day))
const movements = db.connection.prepare(
  'SELECT id, account_id, at, direction, amount, note, ref_type, ref_id FROM account_transactions WHERE at >= ? AND at < ?',
)
const shares = db.connection.prepare(
  'SELECT sale_id, amount_idr, fund_id, fee_code, at FROM vivov_cash_links WHERE at >= ? AND at < ? ORDER BY at, id',
)
const accounts = db.connection.prepare(
  'SELECT account_id, direction, sum(amount) FROM account_transactions GROUP BY account_id, direction',
)
const funds = db.connection.prepare('SELECT fund_id, sum(amount_idr) FROM vivov_cash_links GROUP BY fund_id')

describe('a year of the cash book, with all balances', () => {
  const options = { warmupIterations: 2, iterations: 10 }
  bench(
    'SQLite',
    () => {
      movements.all(year)
      shares.all(year)
      accounts.all([])
      funds.all([])
    },
    options,
  )
  bench(
    'service',
    () => {
      listCashBookEntries(db, { first: '2026-01-01', last: '2026-12-31' })
      computeVivovBalances(db)
    },
    options,
  )
})
