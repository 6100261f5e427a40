/*
 * Measures how long sums, joins and plain reads take on a large cash book in memory, and prints
 * the times. The data is written once while the module loads, before the test runs, and the
 * queries only read it, so their order does not change what they return. No result is compared
 * with an expectation: a slow query does not fail the test, only one that throws does.
 */
import { test } from 'vitest'
import { execute } from '../../core/database'
import { memoryDatabase } from '../../testing/database'
import { queryAll } from '../../core/database'

// 50,000 payments of three years, each for three funds. The first line is SQLite alone: it reads the same rows.

const db = memoryDatabase()
// The temporary table fixes the random ids, so that a payment and its links get the same `sale`.
// Payments lie 1,894 seconds apart: the last, i = 49,999, falls on 1 January 2025. The three links
// carry 10,000, 28,333 and 46,667, where `(f.value = 2)` adds the last rupiah, and so make up the
// 85,000 of their payment.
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

test('x', () => {
  const time = (name: string, sql: string) => {
    // Three runs, so that a slow first one can be told from the later ones. Each pair holds the
    // milliseconds and the number of rows.
    const runs = [0,1,2].map(() => { const s = performance.now(); const r = queryAll(db, sql); return [performance.now() - s, r.length] })
    console.log(name, runs.map(r => Math.round(r[0])).join(' '), runs[0][1])
  }
  time('links by fund', 'SELECT fund_id, sum(amount_idr) FROM vivov_cash_links WHERE deleted_at IS NULL GROUP BY fund_id')
  // The unary plus turns the column into an expression, which keeps SQLite from grouping by an
  // index on `fund_id`.
  time('links by fund noindex', 'SELECT fund_id, sum(amount_idr) FROM vivov_cash_links WHERE deleted_at IS NULL GROUP BY +fund_id')
  time('links by sale', 'SELECT count(*) FROM (SELECT sale_id, sum(amount_idr) FROM vivov_cash_links WHERE deleted_at IS NULL GROUP BY sale_id)')
  time('links sum', 'SELECT sum(amount_idr) FROM vivov_cash_links WHERE deleted_at IS NULL')
  time('tx by account', 'SELECT account_id, sum(amount) FROM account_transactions GROUP BY +account_id')
  // The subquery runs per payment; one without matching links would give NULL and drop out of the
  // comparison.
  time('tx join', `SELECT t.account_id, count(*), sum(t.amount) FROM account_transactions t WHERE t.ref_type='sale' AND t.direction='IN' AND t.amount >= (SELECT sum(l.amount_idr) FROM vivov_cash_links l WHERE l.sale_id = t.ref_id AND l.deleted_at IS NULL AND l.amount_idr > 0) GROUP BY +t.account_id`)
  time('tx exists', `SELECT t.account_id, count(*), sum(t.amount) FROM account_transactions t WHERE t.ref_type='sale' AND t.direction='IN' AND EXISTS (SELECT 1 FROM vivov_cash_links l WHERE l.sale_id = t.ref_id) GROUP BY +t.account_id`)
  time('tx read 7', 'SELECT id, at, direction, amount, note, ref_type, ref_id FROM account_transactions')
  time('links read 5', 'SELECT amount_idr, fund_id, fee_code, at, sale_id FROM vivov_cash_links')
  time('links read order', 'SELECT amount_idr FROM vivov_cash_links ORDER BY at, id')
  time('links read int', 'SELECT amount_idr FROM vivov_cash_links')
  time('links read rowid', 'SELECT amount_idr, rowid, rowid+1 FROM vivov_cash_links')
  time('links read sale', 'SELECT sale_id FROM vivov_cash_links')
  time('links read fund', 'SELECT fund_id FROM vivov_cash_links')
  // ISO times sort as text, so these two bounds take in just May 2022.
  time('month', "SELECT count(*) FROM account_transactions WHERE at >= '2022-05' and at < '2022-06'")
})
