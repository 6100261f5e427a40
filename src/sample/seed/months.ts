/*
 * Writes the group's history month by month, each record dated by moving the sample's clock first.
 * A month begins with its bills, which houses then pay on spread-out days, followed by its
 * expenses; in the running month, payments and expenses whose day hasn't come are left out. Who
 * pays late, by half or in advance depends on the month's place in the history. Closing a month is
 * a separate step, run after all the months are written, and so it must look at the balances as of
 * that month's end.
 */
import { requireBillInvoice, unpaidRest } from '../../billing/invoices'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { receiveInvoicePayment } from '../../billing/receive-payment'
import { runBillSchedule } from '../../billing/schedules/schedule-runs'
import { findOpenStaffShift, openShift } from '../../cash/shifts'
import { editionConfig } from '../../core/config'
import { markInvoiceSent } from '../../dues/bills/issue-bills'
import { prepayMemberMonths } from '../../dues/bills/prepayment'
import { type ExpenseDraft, recordVivovExpense } from '../../dues/cashbook/expenses'
import { recordOtherIncome } from '../../dues/cashbook/other-income'
import {
  checkClosingReport,
  publishClosing,
  recordClosingActualCash,
  sendClosingForReview,
} from '../../dues/closings/closing-steps'
import { computeVivovBalances } from '../../dues/ledger/balances'
import { allocateBillPaymentToFunds } from '../../dues/ledger/fund-shares'
import { todayKeyInZone } from '../../group/settings'
import { monthNames, padTwo } from '../../shared/dates'
import { nextMonthKey, periodDateRange } from '../../shared/periods'
import type { SampleGroup } from './founding'
import { sampleReceiptImage } from './receipt-image'

/** Who doesn't pay, by the month's place in the history. */
const arrears = [[], ['C-11'], ['C-11', 'A-9', 'D-4'], []]

/** Bills, payments and expenses of one month; of the running one, as far as it has come. */
export function liveMonth(group: SampleGroup, place: number): void {
  const month = group.months[place]
  const bills = issueBills(group, month)
  if (place === 2) payAhead(group, month, 'B-5')
  Object.keys(group.members).forEach((house, index) => {
    // Spreads the payments over the days 2 to 19, which exist in any month: the first houses pay
    // on the 2nd, 9th, 16th and 5th. As 7 and 18 share no factor, 18 houses in a row get 18
    // different days.
    const day = 2 + ((7 * index) % 18)
    const billId = bills.get(house)
    if (!billId || arrears[place].includes(house) || !hasCome(group, month, day)) return
    group.clock.setTo(month, day, `${padTwo(3 + (index % 6))}:15`)
    // D-1 pays half of its November bill when the sample is entered in December: 42,500 of 85,000.
    const share = place === 2 && house === 'D-1' ? 0.5 : 1
    pay(group, billId, index % 3 === 0 ? 'TRANSFER' : 'CASH', `contoh-${month}-${house}`, share)
  })
  for (const expense of expensesOf(month, place)) addSampleExpense(group, month, expense)
  if (place === 2) rentOutTent(group, month)
}

/**
 * Keys of the form 2026-12-05 sort as text just as they do in time, thanks to the padded day.
 * Today itself counts as come.
 */
const hasCome = ({ today }: SampleGroup, month: string, day: number) => `${month}-${padTwo(day)}` <= today

/** Answers the ids of the month's new bills, by house. */
function issueBills({ context, clock, members }: SampleGroup, month: string): Map<string, string> {
  clock.setTo(month, 1, '02:00')
  // One shift carries on through the months; another is opened only if the treasurer has none
  // open.
  if (!findOpenStaffShift(context)) openShift(context, 0, `Kas ${context.user.name}`)
  const bills = new Map<string, string>()
  for (const { code, scheduleId } of Object.values(members)) {
    const drafts = runBillSchedule(context, scheduleId!, `${month}-01`)
    // A run may answer drafts of other periods too, so the one of this month is picked out. A
    // house without one is missing from the map, and `liveMonth` passes over it.
    const id = drafts.find(id => requireBillInvoice(context.db, id).period === month)
    if (id) bills.set(code, id)
  }
  for (const id of issueReadyInvoices(context, [...bills.values()])) markInvoiceSent(context, id)
  return bills
}

function payAhead(group: SampleGroup, month: string, house: string): void {
  const { context, clock, members } = group
  clock.setTo(month, 3, '03:00')
  // Read after the clock was moved, so this is the 3rd of that month and not the day in
  // `group.today`.
  const today = todayKeyInZone(context.db)
  for (const id of prepayMemberMonths(
    context,
    members[house].scheduleId!,
    3,
    today,
    Number.POSITIVE_INFINITY,
  ))
    pay(group, id, 'TRANSFER', `contoh-dimuka-${id}`)
}

function pay({ context }: SampleGroup, billId: string, method: string, key: string, share = 1): void {
  // Rounded down to whole rupiah. A bill with nothing left to pay gives 0 and gets no payment.
  const amount = Math.floor(unpaidRest(requireBillInvoice(context.db, billId)) * share)
  if (amount < 1) return
  const payment = { amount, method, key, paidOn: todayKeyInZone(context.db) }
  // The payment is received first, as the split among the funds needs its result.
  allocateBillPaymentToFunds(context, billId, receiveInvoicePayment(context, billId, payment))
}

/**
 * Names the fund by its code and the account by its key; `addSampleExpense` turns both into ids.
 */
interface SampleExpense extends Omit<ExpenseDraft, 'fundId' | 'accountId' | 'photo'> {
  day: number
  fund: string
  account: keyof SampleGroup['accounts']
}

function expensesOf(month: string, place: number): SampleExpense[] {
  const monthName = monthNames[Number(month.slice(5)) - 1]
  const condolence: SampleExpense = {
    day: 14,
    amount: 500_000,
    purpose: 'Santunan',
    fund: 'SOSIAL',
    account: 'cash',
    note: 'Santunan duka keluarga Pak Darto (B-2)',
  }
  // These three come to 2,485,000 a month; with the condolence, the second month spends 2,985,000.
  return [
    {
      day: 5,
      amount: 1_800_000,
      purpose: 'Gaji satpam',
      fund: 'KEAMANAN',
      account: 'bank',
      payee: 'Pak Maman',
      note: `Gaji satpam ${monthName}`,
    },
    {
      day: 7,
      amount: 600_000,
      purpose: 'Petugas sampah',
      fund: 'UMUM',
      account: 'cash',
      payee: 'Pak Ujang',
      note: `Angkut sampah ${monthName}`,
    },
    {
      day: 20,
      amount: 85_000,
      purpose: 'Listrik pos ronda',
      fund: 'UMUM',
      account: 'cash',
      note: 'Token listrik pos ronda Blok C',
      noReceiptReason: 'Nota disimpan di map Bendahara',
    },
    ...(place === 1 ? [condolence] : []),
  ]
}

function addSampleExpense(
  group: SampleGroup,
  month: string,
  { day, fund, account, ...draft }: SampleExpense,
): void {
  if (!hasCome(group, month, day)) return
  group.clock.setTo(month, day, '04:30')
  // An expense has either a reason for its missing receipt or a picture drawn from its amount.
  const photo = draft.noReceiptReason ? undefined : sampleReceiptImage(draft.amount)
  // The chair's consent goes along from the limit upwards, the limit included.
  recordVivovExpense(
    group.context,
    { ...draft, fundId: group.fundId(fund), accountId: group.accounts[account], photo },
    draft.amount >= editionConfig.defaults.approvalAtIdr ? group.chairApproval : undefined,
  )
}

function rentOutTent({ context, clock, fundId }: SampleGroup, month: string): void {
  clock.setTo(month, 16, '05:00')
  recordOtherIncome(context, {
    requestKey: `contoh-tenda-${month}`,
    amount: 250_000,
    fundId: fundId('UMUM'),
    kind: 'SEWA_ALAT',
    method: 'CASH',
    note: 'Sewa tenda untuk hajatan Pak Agus (A-6)',
  })
}

/** The treasurer counts just what the books say, and the chair agrees. */
export function closeMonth({ context, clock, chairApproval }: SampleGroup, month: string): void {
  clock.setTo(nextMonthKey(month), 2, '02:00')
  // Later months are in the books by now, so the balances are taken as of this month's last day.
  const { accounts } = computeVivovBalances(context.db, periodDateRange(month).last)
  const actual = Object.fromEntries(accounts.map(({ id, balance }) => [id, balance]))
  // The order is fixed: count, send, check, publish. The count equals the books, so there is no
  // difference and the reason stays empty. The check alone takes the chair's login.
  recordClosingActualCash(context, month, { actual, reason: '' })
  sendClosingForReview(context, month)
  checkClosingReport(context, month, chairApproval)
  publishClosing(context, month)
}
