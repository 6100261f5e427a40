import { bench, describe } from 'vitest'
import { execute } from '../../core/database'
import { memoryDatabase } from '../../testing/database'
import { computeVivovBalances } from './balances'
import { listCashBookEntries } from './cash-book'

// 50,000 payments of three years, each for three funds. The first line is SQLite alone: it reads the same rows.

const db = memoryDatabase()
execute(
  db,
  `INSERT INTO locations (id, name, is_default, created_at, updated_at) VALUES ('rt', 'RT', 1, '', '');
   INSERT INTO cash_accounts (id, name, type, created_at, updated_at) VALUES ('laci', 'Laci', 'CASH_DRAWER', '', '');
   INSERT INTO vivov_funds (id, location_id, name, created_at, updated_at)
     SELECT 'fund-' || value, 'rt', 'Dana ' || value, '', '' FROM json_each('[0, 1, 2]');
   INSERT INTO vivov_fee_catalog (id, location_id, code, label, created_at, updated_at)
     SELECT 'fee-' || value, 'rt', 'fee-' || value, 'Iuran', '', '' FROM json_each('[0, 1, 2]');
   CREATE TEMP TABLE payment AS WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 49999)
     SELECT i, lower(hex(randomblob(18))) AS id, lower(hex(randomblob(18))) AS sale,
       strftime('%Y-%m-%dT%H:%M:%fZ', '2022-01-01', (i * 1894) || ' seconds') AS at FROM n;
   INSERT INTO account_transactions (id, account_id, at, direction, amount, category, ref_type, ref_id, note, created_at)
     SELECT id, 'laci', at, 'IN', 85000, 'SALE', 'sale', sale, 'INV-20220101-' || i, at FROM payment;
   INSERT INTO vivov_cash_links (id, sale_id, fund_id, amount_idr, fee_code, period, at, created_at, updated_at)
     SELECT lower(hex(randomblob(18))), sale, 'fund-' || f.value, 10000 + f.value * 18333 + (f.value = 2), 'fee-' || f.value, '2022-01', at, at, at
     FROM payment, json_each('[0, 1, 2]') f`,
)

const year = { first: '2023-01-01', last: '2023-12-31' }
const span = ['2022-12-31T17:00:00.000Z', '2023-12-31T17:00:00.000Z']
const movements = db.connection.prepare(
  'SELECT id, account_id, at, direction, amount, note, ref_type, ref_id FROM account_transactions WHERE at >= ? AND at < ?',
)
const links = db.connection.prepare(
  'SELECT amount_idr, fund_id, fee_code, at, sale_id FROM vivov_cash_links WHERE at >= ? AND at < ? ORDER BY at, id',
)

describe('x', () => {
  bench('SQLite', () => {
    movements.all(span)
    links.all(span)
  })
  bench('entries', () => {
    listCashBookEntries(db, year)
  })
  bench('all entries', () => {
    listCashBookEntries(db)
  })
  bench('balances', () => {
    computeVivovBalances(db)
  })
})
