/*
 * Checks that a person's credit can be spent only in the group that holds the money, when a main
 * group and an arisan group share one database. `anisBooks` wraps each group in helpers that first
 * switch the location, so a test can work in the two by turns. Most checks compare the credit
 * offered with the balance of the deposits fund.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { requireBillInvoice } from '../../billing/invoices'
import { settleInvoice } from '../../billing/settle-invoice'
import { insertRow, queryOne, updateRows } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { applyImport, planImport } from '../../documents/imports/run'
import { aTable } from '../../testing/files'
import { aGroup, type TestGroup } from '../../testing/group'
import { anIssuedBill } from '../../testing/issued-bill'
import { createArisanGroup, switchGroupLocation } from '../arisan/arisan-group'
import { refundSaleFromFunds } from '../cashbook/sale-returns'
import { createCampaign } from '../community/campaigns/create-campaign'
import { recordCampaignDonation } from '../community/campaigns/donations'
import { computeVivovBalances } from '../ledger/balances'
import { TITIPAN } from '../ledger/funds'
import { importMembers } from '../members/import/member-import'
import { payerImporter } from '../members/import/payer-importer'
import { payMemberInvoices } from './pay-member-invoices'

const ANI = 'Ani;0812345678'

/** Ani belongs to a group and to its arisan group. Each of the two answers as if its books were open. */
async function aniInBothGroups(oldDeposits = [0, 0]) {
  const group = await aGroup({ kind: 'KOMUNITAS' })
  // The query names no location, so it has to run before the arisan group is created.
  const main = queryOne<{ id: string }>(group.db, 'SELECT id FROM locations')!.id
  const arisan = createArisanGroup(group.context, 'Arisan PKK')
  return [main, arisan].map((location, place) => anisBooks(group, location, oldDeposits[place]))
}

function anisBooks({ context, db, ask }: TestGroup, location: string, oldDeposit: number) {
  // The location is a state of the shared database and isn't set back afterwards. Each helper
  // therefore switches before it acts, or it would work in whichever group was used last.
  const inThese = <R>(act: (context: ServiceContext) => R): R => {
    switchGroupLocation(db, location)
    return act(context)
  }
  const [memberId] = inThese(() => importMembers(context, aTable('nama;hp;titipan', `${ANI};${oldDeposit}`)))
  let bills = 0
  return {
    db,
    memberId,
    inThese,
    // The counter gives each bill a period of its own, X:1, X:2 and so on, so a second bill
    // doesn't meet the first.
    bill: (amount: number) =>
      inThese(() => anIssuedBill(context, memberId, { period: `X:${++bills}`, amount })),
    // The method is part of the key, so paying the same bill in another way isn't taken for a
    // repeat.
    pay: (id: string, amount: number, method = 'CASH') =>
      inThese(() => payMemberInvoices(context, { invoiceIds: [id], amount, method, key: `${id} ${method}` })),
    /** What is offered of Ani's credit, and what the cash book keeps for the residents. */
    credit: async () => {
      switchGroupLocation(db, location)
      const { credits } = await ask('bills', 'paymentForm', { memberId })
      const deposits = computeVivovBalances(db).funds.find(({ id }) => id === TITIPAN)?.balance ?? 0
      return [credits[0]?.amount ?? 0, deposits]
    },
  }
}

type Books = ReturnType<typeof anisBooks>

const customersWith = (deposit: number) => aTable('nama;telepon;deposit', `${ANI};${deposit}`)

/**
 * Every way leaves exactly 70,000: paid 100,000 on a bill of 30,000, a bill of 100,000 lowered to
 * 30,000 after payment, a returned gift of 70,000, or an imported deposit of 70,000.
 */
const waysToCredit: Record<string, (books: Books) => unknown> = {
  'a bill paid too high': ({ bill, pay }) => pay(bill(30_000), 100_000),
  'a bill that another phone lowered': ({ bill, pay, inThese }) => {
    const id = bill(100_000)
    pay(id, 100_000)
    inThese(context => {
      updateRows(context.db, 'bill_invoice_lines', { amount_idr: 30_000 }, 'invoice_id = ?', [id])
      // The lines were changed directly in the table, so the bill must be settled again before the
      // 70,000 too much becomes credit.
      settleInvoice(context, id)
    })
  },
  'a gift that was returned as credit': ({ memberId, inThese }) =>
    inThese(context => {
      const campaignId = createCampaign(context, { name: 'HUT RI', purpose: 'Lomba', mandatory: false })
      recordCampaignDonation(context, { campaignId, key: 'gift', amount: 70_000, method: 'CASH', memberId })
      const gift = queryOne<Row<'sale_items'>>(context.db, 'SELECT * FROM sale_items')!
      // The quantity is in thousandths, so 1000 returns the one gift whole.
      const lines = [{ saleItemId: gift.id, qtyMilli: 1000, restock: false }]
      const refund = { idempotencyKey: 'refund-1', saleId: gift.sale_id, reason: 'batal', lines }
      refundSaleFromFunds(context, { ...refund, method: 'STORE_CREDIT' })
    }),
  'an old list of customers': ({ inThese }) =>
    inThese(context => applyImport(context, payerImporter, customersWith(70_000))),
}

const oldList = 'an old list of members'

test.each(
  [oldList, ...Object.keys(waysToCredit)].flatMap(way => [
    { way, place: 0, group: 'the main group' },
    { way, place: 1, group: 'the arisan group' },
  ]),
)('credit from $way pays only in $group, which holds the money', async ({ way, place }) => {
  // Only the old list of members brings its credit in during the setup. It has no entry in
  // `waysToCredit`, which is why the call below is optional.
  const both = await aniInBothGroups([0, 1].map(group => (way === oldList && group === place ? 70_000 : 0)))
  const [here, other] = [both[place], both[1 - place]]
  waysToCredit[way]?.(here)
  expect([await here.credit(), await other.credit()]).toEqual([
    [70_000, 70_000],
    [0, 0],
  ])
  const unpaid = other.bill(50_000)
  expect(() => other.pay(unpaid, 50_000, 'SALDO')).toThrow('Saldo bebas penghuni tidak cukup')
  // Issuing is enough to spend credit: the bill takes 50,000 of the 70,000 with no call to `pay`,
  // and the offer and the fund both fall to 20,000.
  here.bill(50_000)
  expect([await here.credit(), await other.credit()]).toEqual([
    [20_000, 20_000],
    [0, 0],
  ])
})

test('credit that had paid in the other group pays no second time, until that payment is cancelled', async () => {
  const [main, arisan] = await aniInBothGroups()
  main.pay(main.bill(30_000), 100_000)
  const deposit = arisan.bill(50_000)
  // As it was once done: the arisan's bill took the main group's credit.
  const [{ saleId, paymentId }] = arisan.pay(deposit, 50_000)
  // The cash payment is rewritten as one from credit, with a matching use of -50,000. Main held
  // 100,000 - 30,000 = 70,000, so it may now offer only 20,000, though the use was booked in the
  // arisan group.
  arisan.inThese(({ db }) => {
    const { customer_id } = requireBillInvoice(db, deposit)
    updateRows(db, 'bill_payments', { method: 'SALDO' }, 'id = ?', [paymentId])
    const use = { customer_id, amount: -50_000, kind: 'PAYMENT', ref_type: 'sale', ref_id: saleId }
    insertRow(db, 'customer_credits', { id: 'use', ...use, at: '2025', created_at: '2025' })
  })
  const offered = async () => [(await main.credit())[0], (await arisan.credit())[0]]
  expect(await offered()).toEqual([20_000, 0])
  // The new bill of 60,000 takes the last 20,000, which leaves main with nothing before the
  // cancellation.
  expect(requireBillInvoice(main.db, main.bill(60_000)).paid_idr).toBe(20_000)

  arisan.inThese(context => cancelBillPayment(context, paymentId, 'bukan uang arisan'))
  // The cancelled 50,000 returns to main, where the money lies, and not to the group whose bill it
  // had paid.
  expect(await offered()).toEqual([50_000, 0])
})

test('a list of customers takes back nothing that lies with the other group', async () => {
  const [main, arisan] = await aniInBothGroups()
  main.inThese(context => applyImport(context, payerImporter, customersWith(70_000)))
  // Only plans the import, so nothing is written. A deposit of 70,000 equals what Ani has and
  // changes nothing, while 0 would take away money that main holds.
  const errorsOf = (deposit: number) =>
    arisan.inThese(context => planImport(context, payerImporter, customersWith(deposit)).rows[0].errors)
  expect(errorsOf(70_000)).toEqual([])
  expect(errorsOf(0)).toEqual([expect.stringContaining('tidak bisa diubah ke Rp0 lewat impor')])
})
