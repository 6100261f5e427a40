import { unpaidRest } from '../../../billing/invoices'
import { isPaidFromBalance, offeredPaymentMethods } from '../../../billing/payment-methods'
import { editionConfig } from '../../../core/config'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { freeCreditBalance } from '../../../customers/credit'
import { resolveMergedCustomerId } from '../../../customers/families'
import { canAccessMemberBlock, requireServedBlock } from '../../../group/collector-blocks'
import { isCollectorUser } from '../../../group/rights'
import { unlessRefused } from '../../../shared/errors'
import { compareByCodeUnits } from '../../../shared/text'
import { describeBillPeriod } from '../../ledger/period-labels'
import { getVivovMember, shownName, type VivovMember } from '../../members/members'
import { billingWords, noOpenBillText } from '../bill-words'
import {
  type DuesInvoiceRow,
  listOpenDuesInvoices,
  OWED,
  ofMember,
  PAYABLE,
  queryDuesInvoiceRows,
  requireDuesInvoiceRow,
} from '../dues-invoices'
import { payerLabel, toKitInvoices } from '../kit-invoices'
import { type MemberPayment, payMemberInvoices } from '../pay-member-invoices'
import { type PrepayQuote, quoteMemberPrepay } from '../prepayment'

export interface OwingPayer {
  memberId: string
  payer: string
  /** Of the oldest bill. */
  billNumber: string
  bills: number
  rest: number
}

export const loadPayerList = (context: ServiceContext) => ({
  payers: listOwingPayers(context),
  noBillText: noOpenBillText(context.db),
})

/** Everybody who owes something, the oldest debt first. */
export function listOwingPayers(context: ServiceContext): OwingPayer[] {
  const payers = new Map<string, OwingPayer>()
  for (const { invoice, memberId, memberCode, name } of listOpenDuesInvoices(context)) {
    const known = payers.get(memberId)
    if (known) {
      known.bills += 1
      known.rest += unpaidRest(invoice)
    } else {
      const payer = payerLabel(memberCode, name)
      payers.set(memberId, {
        memberId,
        payer,
        billNumber: invoice.number,
        bills: 1,
        rest: unpaidRest(invoice),
      })
    }
  }
  return [...payers.values()]
}

/** The payments that were recorded, each with what it is for. No screen chooses the account: the method does. */
export const takePayment = (context: ServiceContext, payment: Omit<MemberPayment, 'accountId'>) =>
  payMemberInvoices(context, { ...payment, accountId: undefined }).map(result => ({
    ...result,
    periodLabel: describeBillPeriod(context.db, result.period),
  }))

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
  const open = queryDuesInvoiceRows(
    context,
    `${ofMember} AND (${OWED} OR i.id = ? AND ${PAYABLE})`,
    [memberId, billId],
  )
  const credits = listPayerCredits(context, member, open)
  return {
    memberId,
    payer: shownPayer(context, member),
    payerWord: billingWords(context).payer,
    bills: toKitInvoices(context, open).sort((a, b) => compareByCodeUnits(a.dueOn, b.dueOn)),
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

const shownPayer = (context: ServiceContext, { code, contactName, block }: VivovMember): string =>
  payerLabel(code, canAccessMemberBlock(context, block) ? shownName(code, contactName) : '')

export interface MonthsAheadQuote extends PrepayQuote {
  months: number
}

/** None for members who aren't billed, or not by the month. */
function quoteMonthsAhead(context: ServiceContext, memberId: string): MonthsAheadQuote[] {
  const choices: readonly number[] = editionConfig.defaults.prepayMonths
  const quotes = unlessRefused(
    () => choices.map(months => ({ months, ...quoteMemberPrepay(context, memberId, months) })),
    [],
  )
  return quotes.some(({ periods }) => periods.length > 0) ? quotes : []
}

export const canPayAhead = (context: ServiceContext, memberId: string): boolean =>
  quoteMonthsAhead(context, memberId).length > 0
