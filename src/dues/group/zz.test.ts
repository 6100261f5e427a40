import { test } from 'vitest'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { loadMonthBillStatus } from '../../billing/month-status'
import { payMemberInvoices } from '../../billing/pay-member-invoices'
import { listDueReminders } from '../../billing/reminders'
import { generateDueDuesInvoices } from '../../billing/schedule-runs'
import { execute, inTransaction, queryAll } from '../../core/database'
import { AppIdentity, editionProfileVivov } from '../../shared/identity'
import { aNeighbourhood } from '../../testing/neighbourhood'
import { computeVivovBalances } from '../cashbook/balances'
import { loadCollectorsCash } from '../cashbook/cash-holders'
import { loadMemberBillBoard } from '../members/bill-board'
import { listLongUnpaidMembers } from '../members/long-unpaid'
import { loadHome } from './home'

test('x', { timeout: 100000 }, async () => {
  AppIdentity.use(editionProfileVivov)
  const context = await aNeighbourhood()
  const issued = issueReadyInvoices(context, generateDueDuesInvoices(context))
  inTransaction(context.db, () => {
    for (const [n, id] of issued.slice(0, 700).entries())
      payMemberInvoices(context, { invoiceIds: [id], amount: 100_000, method: 'CASH', key: `h${n}` })
  })
  const { db } = context
  const all = {
    home: () => {
      loadHome(context)
    },
    balances: () => {
      computeVivovBalances(db)
    },
    status: () => {
      loadMonthBillStatus(context, '2028-01')
    },
    reminders: () => {
      listDueReminders(db)
    },
    board: () => {
      loadMemberBillBoard(context, '2028-01')
    },
    long: () => {
      listLongUnpaidMembers(context)
    },
    holders: () => {
      loadCollectorsCash(context)
    },
    drafts: () => {
      generateDueDuesInvoices(context)
    },
  }
  


const med = (sql: string) => { const st = db.connection.prepare(sql); let r = st.all([]); const ts = []; for (let i = 0; i < 7; i++) { const t = performance.now(); r = st.all([]); ts.push(performance.now() - t) } console.log(ts.sort((a, b) => a - b)[3].toFixed(1), r.length, sql) }
med("SELECT coalesce(sum(CASE direction WHEN 'IN' THEN amount ELSE -amount END), 0) AS net FROM account_transactions")
med("SELECT fund_id AS id, sum(amount_idr) AS amount FROM vivov_cash_links WHERE deleted_at IS NULL AND (sale_id IS NOT NULL OR expense_id IS NOT NULL) GROUP BY fund_id")
med("SELECT fund_id AS id, sum(amount_idr) AS amount FROM vivov_cash_links NOT INDEXED WHERE deleted_at IS NULL AND (sale_id IS NOT NULL OR expense_id IS NOT NULL) GROUP BY fund_id")
med("SELECT ref_id FROM account_transactions WHERE ref_type = 'sale' EXCEPT SELECT sale_id FROM vivov_cash_links")
med("SELECT id FROM account_transactions t WHERE NOT EXISTS (SELECT 1 FROM vivov_cash_links l WHERE l.sale_id = t.ref_id)")
med("SELECT id FROM account_transactions t WHERE NOT EXISTS (SELECT 1 FROM vivov_cash_links l WHERE l.sale_id = t.ref_id AND l.deleted_at IS NULL)")
execute(db, 'CREATE INDEX xx ON vivov_cash_links (fund_id, amount_idr) WHERE deleted_at IS NULL')
med("SELECT fund_id AS id, sum(amount_idr) AS amount FROM vivov_cash_links WHERE deleted_at IS NULL GROUP BY fund_id")
execute(db, 'CREATE INDEX xy ON vivov_cash_links (sale_id, fund_id, amount_idr) WHERE deleted_at IS NULL')
med("SELECT id FROM account_transactions t WHERE NOT EXISTS (SELECT 1 FROM vivov_cash_links l WHERE l.sale_id = t.ref_id AND l.deleted_at IS NULL)")
execute(db, 'CREATE INDEX xz ON account_transactions (account_id, direction, amount)')
med("SELECT account_id, direction, sum(amount) AS net FROM account_transactions group by account_id, direction")
})
