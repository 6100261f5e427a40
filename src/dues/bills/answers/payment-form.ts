import { requireBillPayment } from '../../../billing/invoices'
import { isPaidFromBalance, offeredPaymentMethods } from '../../../billing/payment-methods'
import { editionConfig } from '../../../core/config'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { freeCreditBalance } from '../../../customers/credit'
import { resolveMergedCustomerId } from '../../../customers/families'
import { canAccessMemberBlock, requireServedBlock } from '../../../group/collector-blocks'
import { currentGroupKind } from '../../../group/group-kind'
import { canManageVivov, isCollectorUser } from '../../../group/rights'
import { unlessRefused } from '../../../shared/errors'
import { groupKindEntry } from '../../../shared/group-kinds'
import { depositsPlace } from '../../../shared/labels/arisan'
import { listArisans } from '../../arisan/arisans'
import { OWED, PAYABLE } from '../../ledger/owed-bills'
import { listBilledFees } from '../../members/fees/fees'
import { getVivovMember, knownName, shownName, type VivovMember } from '../../members/members'
import { billingWords, hasPaidBill, noOpenBillText } from '../bill-words'
import {
  type DuesInvoiceRow,
  listOpenDuesInvoices,
  ofMember,
  oldestDebtFirst,
  queryDuesInvoiceRows,
  requireDuesInvoiceRow,
} from '../dues-invoices'
import { billsByHouse, type HouseDebt, houseDebt, isAsked } from '../house-debts'
import { payerLabel, toKitInvoices } from '../kit-invoices'
import { type MemberPayment, payMemberInvoices } from '../pay-member-invoices'
import { type PrepayQuote, quoteMemberPrepay } from '../prepayment'
import { nobodyBilledNote, waitingBillsNote } from '../waiting-bills'

export interface OwingPayer extends HouseDebt {
  memberId: string
  payer: string
  /** Of the oldest bill. */
  billNumber: string
}

export function loadPayerList(context: ServiceContext) {
  const { db } = context
  const waiting = waitingBillsNote(context)
  return {
    payers: listOwingPayers(context),
    /** None where the first bills are still to come, as the next sentence says so. */
    noBillText: waiting && !hasPaidBill(db) ? undefined : noOpenBillText(db),
    otherPlaces: [waiting, ...tellOtherPlaces(context)].filter(place => typeof place === 'string'),
  }
}

/** Where else money is noted. Of deposits and months ahead it must be told: as other income they'd be asked for again. */
function tellOtherPlaces(context: ServiceContext) {
  const { db } = context
  const kind = currentGroupKind(db)
  const { member, payer } = groupKindEntry(kind).words
  return [
    (kind === 'ARISAN' || listArisans(db, true).length > 0) && depositsPlace(kind),
    listBilledFees(db).length > 0 &&
      !nobodyBilledNote(context) &&
      `Bayar di muka: buka ${member.toLowerCase()}nya di tab ${payer}, lalu "Terima bayar / bayar di muka".`,
    canManageVivov(context) && 'Sumbangan dan uang lain dicatat di tab Kas, "Uang masuk lain".',
  ]
}

/** Everybody who owes something, the oldest debt first. */
export const listOwingPayers = (context: ServiceContext): OwingPayer[] =>
  [...billsByHouse(listOpenDuesInvoices(context))].map(([memberId, open]) => ({
    memberId,
    payer: payerLabel(open[0].memberCode, open.find(isAsked)?.name ?? ''),
    billNumber: open[0].invoice.number,
    ...houseDebt(open),
  }))

/** The payments that were recorded, each with its bill. No screen chooses the account: the method does. */
export function takePayment(context: ServiceContext, payment: Omit<MemberPayment, 'accountId'>) {
  const paid = payMemberInvoices(context, { ...payment, accountId: undefined }).map(result => ({
    result,
    row: requireDuesInvoiceRow(context, requireBillPayment(context.db, result.paymentId).invoice_id),
  }))
  const isOfSeveral = paid.some(({ row }) => row.former)
  return paid.map(({ result, row }) => ({
    ...result,
    periodLabel: row.periodLabel,
    former: row.former,
    creditOf: row.former ?? residentWord(context, row.memberCode, isOfSeveral ? row.name : ''),
  }))
}

/** Whose credit a surplus becomes. Named only where a house owes for several people. */
const residentWord = (context: ServiceContext, code: string, name: string): string =>
  knownName(code, name) ?? billingWords(context).payer.toLowerCase()

/** From where a payment starts: one member, or one bill of a member. */
export type PaymentStart = { memberId: string } | { invoiceId: string }

/** What an officer needs to take one member's money: the open bills, the ways to pay and the months ahead. */
export function loadPaymentForm(context: ServiceContext, start: PaymentStart) {
  requirePermission(context, 'services.operate')
  const memberId =
    'memberId' in start ? start.memberId : requireDuesInvoiceRow(context, start.invoiceId).memberId
  const member = getVivovMember(context.db, memberId)
  requireServedBlock(context, member.block)
  const billId = 'invoiceId' in start ? start.invoiceId : ''
  const open = queryDuesInvoiceRows(context, `${ofMember} AND (${OWED} OR i.id = ? AND ${PAYABLE})`, [
    memberId,
    billId,
  ]).sort(oldestDebtFirst)
  const bills = toKitInvoices(context, open)
  const name = canAccessMemberBlock(context, member.block) ? shownName(member.code, member.contactName) : ''
  const credits = listPayerCredits(context, member, open)
  return {
    memberId,
    payer: payerLabel(member.code, name),
    payerWord: billingWords(context).payer,
    /** In the order in which they are paid: the last one takes what is left over. */
    bills,
    ticked: bills.filter(bill => (billId ? bill.id === billId : isAsked(bill))).map(({ id }) => id),
    /** Whose credit a surplus becomes, unless the last bill is of a former resident. */
    creditOf: residentWord(context, member.code, bills.some(({ former }) => former) ? name : ''),
    methods: offeredPaymentMethods(context).filter(
      method => credits.length > 0 || !isPaidFromBalance(method),
    ),
    credits,
    handsCashOver: isCollectorUser(context),
    // A month that was given back is paid by itself, or it would be among the months ahead once more.
    monthsAhead: open.every(({ isOwed }) => isOwed) ? quoteMonthsAhead(context, memberId) : [],
  }
}

/** What somebody has left with the group, and what it may pay: a house can still owe for who lived there before. */
export interface PayerCredit {
  amount: number
  billIds: string[]
  paysAhead: boolean
}

function listPayerCredits(
  context: ServiceContext,
  { customerId }: VivovMember,
  open: readonly DuesInvoiceRow[],
): PayerCredit[] {
  const payerOf = (id: string) => resolveMergedCustomerId(context.db, id)
  const resident = customerId && payerOf(customerId)
  const bills = open.map(({ invoice }) => ({ id: invoice.id, payer: payerOf(invoice.customer_id) }))
  const payers = new Set([...(resident ? [resident] : []), ...bills.map(({ payer }) => payer)])
  return [...payers]
    .map(payer => ({
      amount: freeCreditBalance(context, payer),
      billIds: bills.filter(bill => bill.payer === payer).map(({ id }) => id),
      paysAhead: payer === resident,
    }))
    .filter(({ amount }) => amount > 0)
}

export interface MonthsAheadQuote extends PrepayQuote {
  months: number
}

/** None for members who aren't billed; where only a yearly fee is, those that reach its next month. */
function quoteMonthsAhead(context: ServiceContext, memberId: string): MonthsAheadQuote[] {
  const choices: readonly number[] = editionConfig.defaults.prepayMonths
  const quotes = unlessRefused(
    () => choices.map(months => ({ months, ...quoteMemberPrepay(context, memberId, months) })),
    [],
  )
  return quotes.filter(({ periods }) => periods.length > 0)
}

/** Whoever can't do so for the longest time can't at all. */
export function canPayAhead(context: ServiceContext, memberId: string): boolean {
  const longest = Math.max(...editionConfig.defaults.prepayMonths)
  return unlessRefused(() => quoteMemberPrepay(context, memberId, longest).periods.length > 0, false)
}
