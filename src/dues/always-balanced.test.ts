/*
 * Plays hundreds of random acts of a group's officers against the real database and keeps its own
 * account of where the money lies. After every act the books must agree with that account, and
 * repeating the last keyed write must change no row. Acts may be refused, which is fine as long as
 * nothing moves. The second group, an arisan with the same people, shares the database, and its
 * money is tracked apart. At the end the published reports, the single entries and the kept sums
 * are checked against fresh calculations; this last check deletes rows and so has to come last.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../billing/cancel-payment'
import { addInvoiceLine, removeInvoiceLine } from '../billing/edit-invoice'
import type { BillPayment } from '../billing/invoices'
import { issueReadyInvoices } from '../billing/issue-invoices'
import { generateDueDuesInvoices } from '../billing/schedules/schedule-runs'
import type { Expense } from '../cash/expenses'
import { loadOwnShift } from '../cash/own-shift'
import { recordCashMovement } from '../cash/shift-cash'
import { closeOwnShift } from '../cash/shift-close'
import { findOpenStaffShift, openShift } from '../cash/shifts'
import { type AppDatabase, execute, insertRow, inTransaction, queryAll, queryOne } from '../core/database'
import type { Row } from '../core/schema/rows'
import type { ServiceContext } from '../core/service-context'
import { saveSyncSettings, setSyncFlag } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { customerCreditBalance } from '../customers/credit'
import { inTheseBooks } from '../group/group-kind'
import { refundSale } from '../sales/corrections/refund'
import { voidSale } from '../sales/corrections/void'
import { runVivovSetup } from '../setup/first-setup'
import { newInvalidError, unlessRefused } from '../shared/errors'
import { addMonthsToKey } from '../shared/periods'
import { aTable } from '../testing/files'
import { aGroup, moveClock, PIN } from '../testing/group'
import { anIssuedBill } from '../testing/issued-bill'
import { aLinkRequest } from '../testing/link-requests'
import { randomNumbers } from '../testing/random'
import { createArisanGroup, otherGroupLocation, switchGroupLocation } from './arisan/arisan-group'
import { applyCreditToInvoices, issueReadyBills } from './bills/issue-bills'
import { payMemberInvoices } from './bills/pay-member-invoices'
import { correctBoxCount, listBoxCounts, saveBoxCount } from './cashbook/boxes/box-counts'
import { cashInHand, handOverCash } from './cashbook/collectors/collector-cash'
import { listExpensesAwaitingApproval } from './cashbook/expense-records'
import { approveExpenseLater, cancelVivovExpense, recordVivovExpense } from './cashbook/expenses'
import { moveBetweenFunds } from './cashbook/fund-moves'
import { transferBetweenCashAccounts } from './cashbook/funds-and-accounts'
import { recordOtherIncome } from './cashbook/other-income'
import { publishClosing } from './closings/closing-steps'
import { loadClosingReport } from './closings/report/reports'
import type { ClosingSnapshot } from './closings/report/snapshot'
import { listVivovCampaigns } from './community/campaigns/campaigns'
import { createCampaign } from './community/campaigns/create-campaign'
import { recordCampaignDonation } from './community/campaigns/donations'
import { moveCampaignLeftover } from './community/campaigns/end-campaign'
import { acceptLinkProof } from './community/links/review'
import { approveVivovRelief, endVivovRelief } from './community/reliefs/decide-relief'
import { requestVivovRelief } from './community/reliefs/request-relief'
import { groupClosingMoves, noSums } from './ledger/balance-sums'
import { computeVivovBalances } from './ledger/balances'
import { listCashBookEntries } from './ledger/cash-book'
import { listActiveFunds, listBookCashAccounts, TITIPAN } from './ledger/funds'
import { movedSums, recountMovedSums } from './ledger/kept-sums'
import { importMembers } from './members/import/member-import'
import { updateVivovMember } from './members/update-member'

/**
 * The least number of steps. The loop goes on to at most four times as many while some act has not
 * yet succeeded.
 */
const STEPS = 500

test('whatever officers do, in whatever order, every rupiah is there once', async () => {
  const { db, context: owner, as } = await aGroup()
  const treasurer = as('CASHIER')
  const collector = as('PETUGAS')
  saveSyncSettings(db, { enabled: true, deviceCode: 'HP1' })
  setSyncFlag(db, 'enabled', '1')
  // Together 60,000, while pay draws amounts from 1,000 to 120,000, so payments can fall short of
  // this sum or exceed it.
  const prices = { keamanan: 10_000, sampah: 20_000, kas: 30_000 }
  runVivovSetup(owner, {
    address: '',
    area: '',
    fees: Object.entries(prices).map(([code, DIHUNI]) => ({ code, prices: { DIHUNI } })),
    houses: [{ block: 'A', first: 1, last: 4 }],
    startMonth: '2025-01',
  })
  // Needs the houses made by the setup, and returns with the houses' books open again, from which
  // the funds and accounts below are read.
  const arisan = anArisanGroupOfTheSamePeople(owner)
  const funds = listActiveFunds(db).map(({ id }) => id)
  const accounts = listBookCashAccounts(db).map(({ id }) => id)
  // The first account is the cash box. Everything below treats the other one as the bank.
  const [box] = accounts

  // The fixed seed makes every run the same. One more or one less draw anywhere changes all the
  // steps after it.
  const random = randomNumbers(20250115)
  // From 1 up to and including the limit: a draw of 0.5 with a limit of 120 gives 61.
  const upTo = (limit: number) => 1 + Math.floor(random() * limit)
  const oneOf = <V>(values: readonly V[]): V => values[Math.floor(random() * values.length)]
  // With no matching row the fields are undefined, and it is left to the called function to refuse
  // them.
  const anyRow = <R>(sql: string, values?: string[]): R => oneOf(queryAll<R>(db, sql, values)) ?? ({} as R)
  const anyHouse = () => anyRow<Row<'vivov_members'>>("SELECT * FROM vivov_members WHERE kind = 'RUMAH'")

  /** What really lies in each officer's pocket and at the bank: kept apart from the books. */
  const real = { owner: 0, treasurer: 0, collector: 0, bank: 0 }
  type Place = keyof typeof real
  const officers = { owner, treasurer, collector }
  // Anyone who is neither treasurer nor collector, and also a missing user, counts as the owner.
  const placeOf = (userId: string | null): Place =>
    (['treasurer', 'collector'] as const).find(name => officers[name].user.id === userId) ?? 'owner'
  const placeOfCash = (method: string, holder: Place): Place => (method === 'CASH' ? holder : 'bank')

  /** Nobody gives away what he hasn't got. */
  function give(place: Place, amount: number, act: () => unknown): void {
    // Thrown before the act runs, so neither the books nor the real money have changed. It is the
    // same kind of error as a refusal by the program, and the loop treats it alike.
    if (real[place] < amount) throw newInvalidError('Uangnya tidak cukup')
    // An act that returns a number says how much was really paid, which may be less than the
    // amount asked for. A negative amount puts money into the place.
    const paid = act()
    real[place] -= typeof paid === 'number' ? paid : amount
  }

  let lastPutIntoTheBox = ''
  /** The treasurer keeps it. */
  function putIntoTheBox(amount: number): void {
    // Cancelling an expense compares its time with this one, to tell whether the owner's cash has
    // moved to the treasurer since.
    lastPutIntoTheBox = nowIso()
    real.owner -= amount
    real.treasurer += amount
  }

  /** As long as nobody has counted it, cash that was recorded by mistake is missed by whoever recorded it. */
  const holderOf = ({ user_id, at }: { user_id: string | null; at: string }): Place => {
    // Asks for a shift that was already open at the time of the entry and still is. Once it is
    // closed, its cash has been counted.
    const open = "SELECT 1 FROM shifts WHERE user_id = ? AND status = 'OPEN' AND opened_at <= ?"
    return queryOne(db, open, [user_id, at]) ? placeOf(user_id) : 'owner'
  }

  // Leaves out the arisan's bills, which lie in the same table. The query ends with its condition,
  // so addLine can append another.
  const billsOfHouses = `SELECT id FROM bill_invoices WHERE ${inTheseBooks(db, 'location_id')}`
  // One month before the start of the setup, because issueNextMonth moves on before it issues
  // anything.
  let month = '2024-12'
  let step = 0
  // Set only after an act has succeeded, so a refused act leaves the earlier one in place. The
  // repeats reuse the key with a different amount; the loop calls them unguarded, so they have to
  // return quietly instead of being refused.
  let repeatLast = () => {}
  // In order of months without gaps, so its length also tells which month is to be closed next.
  const published: ClosingSnapshot[] = []
  const pair = { counter: 'Pak Budi', witness: 'Bu Sri' }

  // Each act calls the program first and changes the real money afterwards. A refusal throws in
  // between and so leaves the real money as it was.
  const acts = {
    issueNextMonth() {
      month = addMonthsToKey(month, 1)
      moveClock(`${month}-03`)
      applyCreditToInvoices(owner, issueReadyInvoices(owner, generateDueDuesInvoices(owner)))
    },
    pay() {
      const member = anyHouse()
      const open = queryAll<{ id: string }>(
        db,
        "SELECT id FROM bill_invoices WHERE schedule_id = ? AND status IN ('ISSUED', 'PART') ORDER BY period",
        [member.schedule_id],
      )
      const name = oneOf(['owner', 'treasurer', 'collector'] as const)
      // The amount is drawn without looking at the bills, and the collector takes only cash. What
      // is left over becomes the payer's credit.
      const payment = {
        memberId: member.id,
        invoiceIds: open.slice(0, upTo(3)).map(({ id }) => id),
        amount: upTo(120) * 1000,
        method: name === 'collector' ? 'CASH' : oneOf(['CASH', 'TRANSFER', 'QRIS', 'SALDO']),
        key: `step-${step}`,
        monthsAhead: oneOf([0, 0, 0, 2]),
      }
      payMemberInvoices(officers[name], payment)
      repeatLast = () => payMemberInvoices(officers[name], { ...payment, amount: 1 })
      // SALDO uses money that was received earlier, so nothing new arrives. For other methods the
      // whole amount counts, also the part that no bill needed.
      if (payment.method !== 'SALDO') real[placeOfCash(payment.method, name)] += payment.amount
    },
    cancelPayment() {
      const payment = anyRow<BillPayment>(
        `SELECT * FROM bill_payments WHERE invoice_id IN (${billsOfHouses})`,
      )
      const amount = payment.method === 'SALDO' ? 0 : payment.amount_idr
      give(placeOfCash(payment.method, holderOf(payment)), amount, () =>
        cancelBillPayment(owner, payment.id, 'salah catat'),
      )
    },
    addLine() {
      const line = oneOf([
        { kind: 'FEE', code: 'FEE:manual', amountIdr: upTo(9) * 1000 },
        { kind: 'DISCOUNT', code: 'DISCOUNT', amountIdr: upTo(40) * -1000 },
      ])
      const bill = anyRow<{ id: string }>(`${billsOfHouses} AND status <> 'PAID'`)
      addInvoiceLine(treasurer, bill.id, { ...line, label: 'tambahan', note: '' })
    },
    removeLine() {
      const line = anyRow<{ id: string }>("SELECT id FROM bill_invoice_lines WHERE source = 'MANUAL'")
      removeInvoiceLine(treasurer, line.id, 'keliru')
    },
    earn() {
      const income = { requestKey: `step-${step}`, amount: upTo(50_000), fundId: oneOf(funds), kind: 'LAIN' }
      const method = oneOf(['CASH', 'TRANSFER'])
      recordOtherIncome(treasurer, { ...income, method })
      repeatLast = () => recordOtherIncome(treasurer, { ...income, method, amount: 1 })
      real[placeOfCash(method, 'treasurer')] += income.amount
    },
    giveBackIncome() {
      const item = anyRow<Row<'sale_items'>>(
        "SELECT * FROM sale_items WHERE sku LIKE 'BILL-VIVOV-IN-%' OR sku LIKE 'BILL-VIVOV-GIFT-%'",
      )
      // Often only a part is given back. If the item cost 40,000 and the payout is 15,000, give
      // asks for 40,000 to be there but takes 15,000.
      const refund = {
        idempotencyKey: `refund-${step}`,
        saleId: item.sale_id,
        lines: [{ saleItemId: item.id, qtyMilli: upTo(1000), restock: false }],
        method: oneOf(['CASH', 'TRANSFER'] as const),
        reason: 'tenda sobek',
      }
      give(placeOfCash(refund.method, 'owner'), item.total, () => refundSale(owner, refund).payout)
    },
    voidIncome() {
      const sale = anyRow<Row<'sales'>>(
        "SELECT * FROM sales WHERE idempotency_key LIKE 'vivov-in|%' OR idempotency_key LIKE 'vivov-gift|%'",
      )
      // The sale does not tell how it was paid; its payment decides between the bank and
      // somebody's pocket.
      const { method } = anyRow<Row<'payments'>>('SELECT * FROM payments WHERE sale_id = ?', [sale.id])
      give(placeOfCash(method, holderOf(sale)), sale.grand_total, () =>
        voidSale(owner, { saleId: sale.id, reason: 'salah catat' }),
      )
    },
    spend() {
      const amount = oneOf([upTo(90_000), upTo(90_000), 1_000_000])
      const draft = { amount, purpose: 'Konsumsi rapat', fundId: oneOf(funds), accountId: oneOf(accounts) }
      const name = oneOf(['owner', 'treasurer'] as const)
      give(draft.accountId === box ? name : 'bank', amount, () =>
        recordVivovExpense(officers[name], { ...draft, noReceiptReason: 'hilang' }),
      )
    },
    approve() {
      const waiting = 'SELECT * FROM vivov_expense_meta WHERE needs_approval = 1 AND approved_by IS NULL'
      const { expense_id } = anyRow<Row<'vivov_expense_meta'>>(waiting)
      approveExpenseLater(treasurer, expense_id, { username: 'sari', pin: PIN })
    },
    cancelExpense() {
      const expense = anyRow<Expense>('SELECT * FROM expenses')
      cancelVivovExpense(treasurer, expense.id, 'salah catat')
      // The money returns to whoever spent it while his shift is open or no cash was put into the
      // box since. Otherwise it is the treasurer who finds it.
      const isKept =
        expense.at > lastPutIntoTheBox ||
        queryOne(db, "SELECT 1 FROM shifts WHERE id = ? AND status = 'OPEN'", [expense.shift_id])
      const place = isKept ? placeOf(expense.user_id) : 'treasurer'
      real[expense.account_id === box ? place : 'bank'] += expense.amount
    },
    moveFunds() {
      const amount = upTo(30_000)
      // Only the purpose of the money changes, not its place, so there is nothing to add or take
      // away in the real money.
      moveBetweenFunds(treasurer, { fromId: oneOf(funds), toId: oneOf(funds), amount, reason: 'pindah' })
    },
    transfer() {
      // Either order of the two accounts, so that money goes to the bank as often as it comes from
      // there.
      const [fromAccountId, toAccountId] = oneOf([accounts, [...accounts].reverse()])
      const amount = upTo(30_000)
      const [from, to]: Place[] = fromAccountId === box ? ['treasurer', 'bank'] : ['bank', 'treasurer']
      give(from, amount, () =>
        transferBetweenCashAccounts(treasurer, { fromAccountId, toAccountId, amount, note: '' }),
      )
      real[to] += amount
    },
    moveDrawerCash() {
      const movement = { type: oneOf(['IN', 'OUT'] as const), amount: upTo(30_000), reason: 'uang kecil' }
      const name = oneOf(['owner', 'treasurer'] as const)
      // Taking in is giving a negative amount: for 5,000 IN, give subtracts -5,000 and the pocket
      // grows.
      const change = movement.type === 'IN' ? -movement.amount : movement.amount
      give(name, change, () => recordCashMovement(officers[name], movement))
    },
    countBox() {
      const sheets = { 50000: upTo(3), 500: upTo(20) }
      const count = { requestKey: `step-${step}`, box: 'JUMAT', sheets, fundId: oneOf(funds), ...pair }
      saveBoxCount(treasurer, count)
      repeatLast = () => saveBoxCount(treasurer, { ...count, sheets: { 100: 1 } })
      // Two sheets of 50,000 and ten of 500 make 105,000.
      real.treasurer += 50_000 * sheets[50000] + 500 * sheets[500]
    },
    correctBox() {
      const counts = listBoxCounts(db)
      const id = oneOf(counts)?.id
      // The count together with its corrections, whose amounts add up to what the books hold for
      // it now.
      const ofBox = counts.filter(count => [count.id, count.correctionOf].includes(id))
      const amount = upTo(150_000)
      // If 105,000 was counted and 80,000 is right, 25,000 leaves the treasurer. If 150,000 is
      // right, the result is -45,000 and he gains it.
      const tooMuch = ofBox.reduce((sum, count) => sum + count.amountIdr, -amount)
      give('treasurer', tooMuch, () =>
        correctBoxCount(treasurer, id, { amount, reason: 'salah hitung', ...pair }),
      )
    },
    startCampaign() {
      const { class_id } = anyHouse()
      createCampaign(treasurer, {
        name: 'Vivov HUT RI',
        purpose: 'Untuk lomba',
        mandatory: oneOf([true, false]),
        classPrices: { [class_id!]: upTo(30) * 1000 },
        dueOn: `${month}-20`,
      })
      const drafts = queryAll<{ id: string }>(
        db,
        "SELECT id FROM bill_invoices WHERE period LIKE 'X:%' AND deleted_at IS NULL",
      )
      // Each bill has an even chance, so some stay behind. The query does not ask for this
      // campaign, so bills of earlier ones get another turn.
      issueReadyBills(
        treasurer,
        drafts.filter(() => random() < 0.5).map(({ id }) => id),
      )
    },
    donate() {
      const gift = {
        campaignId: oneOf(listVivovCampaigns(db, { activeOnly: true }))?.id ?? '',
        key: `step-${step}`,
        amount: upTo(50_000),
        method: oneOf(['CASH', 'TRANSFER']),
        memberId: oneOf([null, anyHouse().id]),
      }
      recordCampaignDonation(treasurer, gift)
      repeatLast = () => recordCampaignDonation(treasurer, { ...gift, amount: 1 })
      real[placeOfCash(gift.method, 'treasurer')] += gift.amount
    },
    acceptProof() {
      const member = anyHouse()
      // Whatever their state, so the proof may be for bills that are paid already. The bank has
      // the whole amount all the same.
      const newest = 'SELECT id FROM bill_invoices WHERE schedule_id = ? ORDER BY due_on DESC LIMIT 3'
      const invoiceIds = queryAll<{ id: string }>(db, newest, [member.schedule_id]).map(({ id }) => id)
      const id = `step-${step}`
      insertRow(db, 'vivov_link_requests', aLinkRequest(id, { invoiceIds }, { member_id: member.id }))
      const amount = upTo(120) * 1000
      acceptLinkProof(treasurer, id, amount)
      // A second acceptance may be refused, unlike the other repeats, but it must not write
      // anything either.
      repeatLast = () => unlessRefused(() => acceptLinkProof(owner, id, 1), [])
      real.bank += amount
    },
    moveLeftover() {
      moveCampaignLeftover(treasurer, oneOf(listVivovCampaigns(db))?.id ?? '', oneOf(funds))
    },
    grantRelief() {
      // The treasurer asks and the owner decides, so two different officers take part.
      const id = requestVivovRelief(treasurer, {
        memberId: anyHouse().id,
        feeCode: oneOf(Object.keys(prices)),
        form: oneOf(['FREE', 'AMOUNT', 'PERCENT'] as const),
        amount: upTo(40_000),
        bps: upTo(10_000),
        fromPeriod: oneOf([month, undefined]),
        reason: 'Musibah',
      })
      approveVivovRelief(owner, id)
    },
    endRelief() {
      endVivovRelief(treasurer, anyRow<{ id: string }>('SELECT id FROM vivov_reliefs').id ?? '')
    },
    closeMonth() {
      // With two months published the next is 2025-03. Only a month before the current one can be
      // closed.
      const period = addMonthsToKey('2025-01', published.length)
      if (period >= month) throw newInvalidError('Belum selesai')
      // Expenses still waiting are approved before the month is closed.
      for (const { id } of listExpensesAwaitingApproval(db))
        approveExpenseLater(treasurer, id, { username: 'sari', pin: PIN })
      const id = oneOf(accounts)
      // Also just what somebody has taken in.
      const lost = oneOf([0, 0, -7, real.owner, real.collector])
      const place = id === box ? 'treasurer' : 'bank'
      give(place, lost, () => {
        // What the owner carries is counted too, as soon as more than that is missing.
        const inTheBox = real.treasurer + (lost === 0 ? oneOf([0, real.owner]) : real.owner)
        // With 100,000 at the treasurer, 30,000 at the owner and lost at -7, the box is counted as
        // 130,007. give then adds the 7 to the treasurer, so the real money agrees.
        const counted = (id === box ? inTheBox : real.bank) - lost
        const causes = { [id]: lost === 0 ? 'ELSEWHERE' : 'REAL' } as const
        const count = { actual: { [id]: counted }, reason: 'uang kembalian', causes }
        publishClosing(treasurer, period, { count, skipReason: 'Ketua pergi' })
      })
      const report = loadClosingReport(treasurer, period)
      // Each month has to begin with what the one before ended with, and the first with nothing.
      expect(report.opening.total).toBe(published.at(-1)?.closing.total ?? 0)
      const { total, funds } = computeVivovBalances(db, report.to)
      const amounts = funds.map(({ id, balance }) => ({ id, amount: balance }))
      expect(report.closing).toMatchObject({ total, funds: amounts })
      // Kept as it was on the day of closing, to be compared at the end with what the books say
      // then.
      published.push(report)
    },
    handOverPart() {
      const amount = upTo(50_000)
      // Asks for one rupiah more than is handed over, so this act never empties the collector's
      // pocket. The returned amount is what give takes off.
      give('collector', amount + 1, () => {
        handOverCash(collector, amount, '', 'ELSEWHERE')
        return amount
      })
      real.treasurer += amount
    },
    /** What the collector brought himself he hands over and gets back, or keeps. */
    handOver() {
      // No payment comes to it: a loss of just what is cancelled later counts as noted by mistake.
      const lost = oneOf([0, 0, 777])
      const brought = findOpenStaffShift(collector)?.opening_cash ?? 0
      // The opening cash is his own and is not part of the real money, so handing it over as well
      // adds nothing to the treasurer's side.
      const ownToo = lost === 0 ? oneOf([0, brought]) : 0
      give('collector', lost, () => {
        // Runs before give takes off the loss. With 50,000 in his pocket and 777 lost he hands
        // over 49,223, which is also what is left to move to the treasurer below.
        handOverCash(collector, real.collector - lost + ownToo, '', 'REAL')
      })
      real.treasurer += real.collector
      real.collector = 0
      if (random() < 0.5) openShift(collector, 300_000)
    },
    /** Its money lies apart, also when a payer has left some with both groups. */
    visitArisan() {
      arisan.inItsBooks(() => {
        const memberId = oneOf(arisan.memberIds)
        const bill = anIssuedBill(owner, memberId, { period: `X:${step}`, amount: upTo(60) * 1000 })
        const payment = { invoiceIds: [bill], amount: upTo(120) * 1000, method: oneOf(['CASH', 'SALDO']) }
        // A refused payment gives an empty list, so paid is undefined and the money stays as it
        // is.
        const [paid] = unlessRefused(() => payMemberInvoices(owner, { ...payment, key: `step-${step}` }), [])
        if (paid && payment.method === 'CASH') arisan.money += payment.amount
        if (paid && random() < 0.2)
          arisan.money -= unlessRefused(() => {
            cancelBillPayment(owner, paid.paymentId, 'salah catat')
            return payment.method === 'CASH' ? payment.amount : 0
          }, 0)
        const { total, funds } = computeVivovBalances(db)
        // Kept for expectBalanced, which sees the credits of both groups in one sum and has to
        // take this part off.
        arisan.deposits = funds.find(({ id }) => id === TITIPAN)?.balance ?? 0
        expect(total, `step ${step}, arisan`).toBe(arisan.money)
        expect(creditOfAll(owner), `step ${step}, arisan`).toBeLessThanOrEqual(arisan.deposits)
      })
    },
    /** What he took on earlier days and kept; the books hear nothing of it. */
    giveToTreasurer() {
      // If he has 80,000 and his open shift expects 50,000, he gives 30,000. Without an open shift
      // he gives all.
      putIntoTheBox(Math.max(0, real.owner - (loadOwnShift(owner)?.expectedCash ?? 0)))
    },
    countShift() {
      const name = oneOf(['owner', 'treasurer'] as const)
      closeOwnShift(officers[name], real[name], '', 'ELSEWHERE')
      // The counted cash either starts a new shift or, if it was the owner's, goes to the
      // treasurer. The treasurer's own is in the right place already.
      if (random() < 0.5) openShift(officers[name], real[name])
      else if (name === 'owner') putIntoTheBox(real.owner)
    },
  }

  // The last row already dealt with, so that each loss that was taken back is added only once.
  let foundUntil = 0
  /** A loss of just what is cancelled later counts as noted by mistake: nobody has lost it. */
  function findLosses(): void {
    const found = queryAll<{ row: number; accountId: string; amount: number }>(
      db,
      `SELECT rowid AS row, account_id AS accountId, iif(direction = 'IN', amount, -amount) AS amount
       FROM account_transactions WHERE ref_type = 'vivov_close_diff_void' AND rowid > ? ORDER BY rowid`,
      [foundUntil],
    )
    for (const { row, accountId, amount } of found) {
      real[accountId === box ? 'treasurer' : 'bank'] += amount
      foundUntil = row
    }
  }

  function expectBalanced(where: string): void {
    const { accounts, funds } = computeVivovBalances(db)
    const money = real.owner + real.treasurer + real.collector + real.bank
    const deposits = funds.find(({ id }) => id === TITIPAN)?.balance ?? 0
    // Covers both groups. Payments by SALDO are left out of what was received, since that money
    // was counted when it came. The comparison gives 1 or 0 for each bill, so its sum is the
    // number of overpaid ones.
    const bills = queryOne<{ received: number; paid: number; credit: number; overpaid: number }>(
      db,
      `SELECT (SELECT coalesce(sum(amount_idr), 0) FROM bill_payments WHERE method <> 'SALDO') AS received,
         (SELECT coalesce(sum(amount), 0) FROM customer_credits) AS credit,
         sum(paid_idr) AS paid, sum(paid_idr > max(subtotal_idr, 0)) AS overpaid FROM bill_invoices`,
    )!
    // Every rupiah received is either on a bill or credit: 50,000 for a bill of 30,000 gives
    // 30,000 paid and 20,000 credit. The accounts must come as box and bank, in this order.
    expect(
      {
        onAccounts: accounts.map(({ balance }) => balance),
        inFunds: funds.reduce((sum, { balance }) => sum + balance, 0),
        carried: cashInHand(collector)?.amountIdr ?? 0,
        deposits,
        received: bills.received,
        overpaid: bills.overpaid,
      },
      where,
    ).toEqual({
      onAccounts: [money - real.bank, real.bank],
      inFunds: money,
      carried: real.collector,
      deposits: bills.credit - arisan.deposits,
      received: bills.paid + bills.credit,
      overpaid: 0,
    })
  }

  const names = Object.keys(acts) as (keyof typeof acts)[]
  // Added to the full list of names, so these are drawn more often: pay is five of the 35 entries.
  const often = ['pay', 'pay', 'pay', 'pay', 'cancelPayment', 'approve', 'approve'] as const
  const done = new Set<string>()
  acts.issueNextMonth()
  // Chance may leave out an act for long.
  for (; step < STEPS || (done.size < names.length && step < 4 * STEPS); step++) {
    const name = oneOf([...names, ...often])
    const where = `step ${step}, ${name}`
    // Acts return nothing, which becomes true here; only a refusal leaves false. An act is done
    // once it went through at least once.
    if (unlessRefused(() => acts[name]() ?? true, false)) done.add(name)
    findLosses()
    expectBalanced(where)
    // Counted after the act and its checks, so any further row can only come from the repeat.
    const changes = db.connection.totalChanges()
    repeatLast()
    expect(db.connection.totalChanges(), `${where}, repeated`).toBe(changes)
  }
  expect([...done].sort()).toEqual(names.sort())
  // Later acts may cancel or correct things from closed months, yet the reports of those months
  // must stay as published.
  expect(published.map(({ period }) => loadClosingReport(owner, period))).toEqual(published)
  // The last day lies behind the latest date the clock was set to, so it takes in all the entries.
  for (const day of ['2025-06-30', '2025-12-31', `${addMonthsToKey(month, 1)}-01`])
    expectSumsOfEntries(db, day)
  expectKeptSumsToFollow(db, random)
})

/** The houses' residents with phone numbers, who are the members of an arisan group too. */
function anArisanGroupOfTheSamePeople(owner: ServiceContext) {
  const { db } = owner
  const houses = queryAll<{ id: string }>(db, 'SELECT id FROM vivov_members')
  // The list for the import below carries the same names and phone numbers, which makes them the
  // same people in both groups.
  const people = houses.map((_, place) => ({ name: `Ibu ${'ABCD'[place]}`, phone: `08123456780${place}` }))
  for (const [place, { id }] of houses.entries()) updateVivovMember(owner, id, people[place])
  const location = createArisanGroup(owner, 'Arisan PKK')
  const inItsBooks = <R>(act: () => R): R => {
    switchGroupLocation(db, location)
    try {
      return act()
    } finally {
      // Also after a refusal or a failed check, since the next act expects the houses' books to be
      // open.
      switchGroupLocation(db, otherGroupLocation(db)!.id)
    }
  }
  const list = aTable('nama;hp', ...people.map(({ name, phone }) => `${name};${phone}`))
  return {
    money: 0,
    /** Of it, what payers have left over. */
    deposits: 0,
    inItsBooks,
    memberIds: inItsBooks(() => importMembers(owner, list)),
  }
}

/** What payers could use in the books that are open. */
const creditOfAll = (context: ServiceContext): number =>
  queryAll<{ id: string }>(context.db, 'SELECT id FROM customers WHERE merged_into IS NULL').reduce(
    (sum, { id }) => sum + customerCreditBalance(context, id),
    0,
  )

/** The cash book entry by entry comes to the same as the balances. */
function expectSumsOfEntries(db: AppDatabase, day: string): void {
  const sums = noSums()
  for (const entry of listCashBookEntries(db, { last: day }))
    groupClosingMoves(sums.accounts, sums.funds, entry)
  const balances = computeVivovBalances(db, day)
  // An account or fund without entries must have a balance of zero. Everything but the balance is
  // taken over from the line itself.
  for (const side of ['accounts', 'funds'] as const)
    expect(balances[side], day).toEqual(
      balances[side].map(line => ({ ...line, balance: sums[side].get(line.id) ?? 0 })),
    )
}

/** The money's rows arrive once more in any order, while some are edited or deleted and some writes are undone. */
function expectKeptSumsToFollow(db: AppDatabase, random: () => number): void {
  // One change for each table, used as the SET part of an UPDATE. The keys also decide which
  // tables are emptied and filled again.
  const edits = {
    account_transactions: 'amount = amount + 1',
    vivov_cash_links: "deleted_at = '2025-01-01'",
    vivov_fund_moves: 'to_fund_id = from_fund_id',
    refunds: "sale_id = 'another'",
  }
  const tables = Object.keys(edits) as (keyof typeof edits)[]
  // All rows are read before the tables are emptied. The random place mixes the tables with each
  // other as well as the rows within them.
  const arriving = tables
    .flatMap(table =>
      queryAll<never>(db, `SELECT * FROM ${table}`).map(row => ({ table, row, place: random() })),
    )
    .sort((a, b) => a.place - b.place)
  for (const table of tables) execute(db, `DELETE FROM ${table}`)
  // The sums kept along with every write must equal those counted anew from the rows.
  const expectSame = () => expect(movedSums(db)).toEqual(recountMovedSums(db))
  for (const { table, row } of arriving) {
    const write = () => insertRow(db, table, row)
    const undone = () => {
      write()
      expectSame()
      // Thrown after the sums were checked inside the transaction. The check at the end of the
      // loop then sees whether they went back together with the row.
      throw newInvalidError('undone')
    }
    // Of 100 rows about 3 are written and undone; about 2 are skipped for an edit of the table's
    // last row and 1 for its deletion. The others are simply written. In an empty table an edit or
    // deletion finds no row.
    const chance = random()
    const last = `rowid = (SELECT max(rowid) FROM ${table})`
    if (chance < 0.03) unlessRefused(() => inTransaction(db, undone), undefined)
    else if (chance < 0.05) execute(db, `UPDATE ${table} SET ${edits[table]} WHERE ${last}`)
    else if (chance < 0.06) execute(db, `DELETE FROM ${table} WHERE ${last}`)
    else write()
    expectSame()
  }
}
