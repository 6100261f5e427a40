import { isDiscountKind, isPrioritizedLineKind, lineAllocationPriority } from '../../billing/allocation'
import { listInvoiceLines, requireBillInvoice } from '../../billing/invoices'
import type { BillPaymentResult } from '../../billing/receive-payment'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { actIds } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { formatBillPeriod, parseBillPeriod } from '../../shared/bill-periods'
import { type FundPortion, insertCashLink } from './cash-links'
import { generalFundId } from './funds'
import { findArisan } from './period-labels'

/** Shares a bill payment out over the funds, once for its sale, in the payment's own transaction. */
export function allocateBillPaymentToFunds(
  context: ServiceContext,
  invoiceId: string,
  { saleId, appliedAmount }: Pick<BillPaymentResult, 'saleId' | 'appliedAmount'>,
): void {
  const { db } = context
  if (!saleId || appliedAmount <= 0 || hasFundShares(db, saleId)) return
  const { period } = requireBillInvoice(db, invoiceId)
  const campaignCode = campaignLineCode(period)
  const defaultFund = arisanFundForPeriod(db, period) ?? generalFundId(db)
  if (!defaultFund) return
  const shares = planFundShares({
    lines: listInvoiceLines(db, invoiceId).map(({ amount_idr, code, kind, source }) => ({
      amount: amount_idr,
      code: (source === 'MANUAL' && campaignCode) || code || '',
      kind,
    })),
    amount: appliedAmount,
    givenBefore: sharesGivenBefore(db, invoiceId),
    defaultFund,
    feeFunds: fundsByCode(db, 'vivov_fee_catalog'),
    campaignFunds: fundsByCode(db, 'vivov_campaigns'),
  })
  // The sale's own id, so that a payment recorded on two phones is shared out once.
  const ids = actIds(`fund-shares|${saleId}`)
  for (const share of shares)
    insertCashLink(context, { ...share, id: ids('vivov_cash_links'), saleId, period })
}

/** What an officer adds to the bill of a campaign, such as a larger size, is for the campaign too. */
function campaignLineCode(text: string): string | undefined {
  const period = parseBillPeriod(text)
  return period.kind === 'campaign' ? `${CAMPAIGN}${period.code}` : undefined
}

const hasFundShares = (db: AppDatabase, saleId: string): boolean =>
  queryOne(db, 'SELECT 1 FROM vivov_cash_links WHERE sale_id = ? AND deleted_at IS NULL', [saleId]) !==
  undefined

/** By purpose. What a cancelled payment gave was taken back, so that the next one gives it again. */
const sharesGivenBefore = (db: AppDatabase, invoiceId: string): Map<string, number> =>
  new Map(
    queryAll<{ feeCode: string; amount: number }>(
      db,
      `SELECT l.fee_code AS feeCode, sum(l.amount_idr) AS amount
       FROM bill_payments p JOIN vivov_cash_links l ON l.sale_id IN (p.sale_id, p.id)
       WHERE p.invoice_id = ? AND p.deleted_at IS NULL AND l.deleted_at IS NULL GROUP BY l.fee_code`,
      [invoiceId],
    ).map(({ feeCode, amount }) => [feeCode, amount]),
  )

const fundsByCode = (
  db: AppDatabase,
  table: 'vivov_fee_catalog' | 'vivov_campaigns',
): ReadonlyMap<string, string> =>
  new Map(
    queryAll<{ code: string; fund_id: string }>(
      db,
      `SELECT code, fund_id FROM ${table} WHERE deleted_at IS NULL AND location_id = ? AND fund_id IS NOT NULL`,
      [requireStoreLocationId(db)],
    ).map(({ code, fund_id }) => [code, fund_id]),
  )

export interface FundShareRequest {
  /** The bill's lines in their order. */
  lines: readonly { amount: number; code: string; kind: string }[]
  amount: number
  /** What earlier payments of the bill gave already, by the purpose of the share. */
  givenBefore: ReadonlyMap<string, number>
  defaultFund: string
  /** Funds by the code of the fee, and by that of the campaign. */
  feeFunds: ReadonlyMap<string, string>
  campaignFunds: ReadonlyMap<string, string>
}

/** Which fund gets how much of a payment. What no line needs gets no share: it belongs to the resident. */
export function planFundShares(request: FundShareRequest): FundPortion[] {
  const shares = new Map<string, FundPortion>()
  const given = new Map(request.givenBefore)
  let rest = request.amount
  for (const { code, net } of linesToPay(request.lines)) {
    const { feeCode, fundId } = purposeOfLine(code, request)
    const paid = Math.min(net, given.get(feeCode) ?? 0)
    const amount = Math.min(net - paid, rest)
    given.set(feeCode, (given.get(feeCode) ?? 0) - paid)
    rest -= amount
    if (amount <= 0) continue
    const share = shares.get(feeCode)
    if (share) share.amount += amount
    else shares.set(feeCode, { amount, fundId, feeCode })
  }
  return [...shares.values()]
}

const FEE = 'FEE:'
const RELIEF = 'RELIEF:'
const CAMPAIGN = 'CAMPAIGN:'

/** In the order in which payments go to them, each less its own reliefs and its part of the general discounts. */
function linesToPay(lines: FundShareRequest['lines']): { code: string; net: number }[] {
  const reliefs = new Map<string, number>()
  let discount = 0
  for (const { amount, code, kind } of lines) {
    if (kind === 'DISCOUNT' && code.startsWith(RELIEF)) {
      const fee = code.slice(RELIEF.length)
      reliefs.set(fee, (reliefs.get(fee) ?? 0) + amount)
    } else if (isDiscountKind(kind)) discount -= amount
  }
  return lines
    .filter(({ amount, kind }) => amount > 0 && isPrioritizedLineKind(kind))
    .sort((a, b) => lineAllocationPriority.get(a.kind)! - lineAllocationPriority.get(b.kind)!)
    .map(({ amount, code }) => {
      const relief = code.startsWith(FEE) ? (reliefs.get(code.slice(FEE.length)) ?? 0) : 0
      const asked = Math.max(amount + relief, 0)
      const lowered = Math.min(asked, Math.max(discount, 0))
      discount -= lowered
      return { code, net: asked - lowered }
    })
}

function purposeOfLine(
  code: string,
  { feeFunds, campaignFunds, defaultFund }: FundShareRequest,
): { feeCode: string; fundId: string } {
  if (code.startsWith(FEE)) {
    const fee = code.slice(FEE.length)
    return { feeCode: fee, fundId: feeFunds.get(fee) ?? defaultFund }
  }
  if (code.startsWith(CAMPAIGN)) {
    const campaign = code.slice(CAMPAIGN.length)
    return {
      feeCode: formatBillPeriod({ kind: 'campaign', code: campaign }),
      fundId: campaignFunds.get(campaign) ?? defaultFund,
    }
  }
  return { feeCode: code, fundId: defaultFund }
}

/** The fund of the arisan for whose round a bill asks ("A:K1-3"); none for other bills. */
function arisanFundForPeriod(db: AppDatabase, text: string): string | null | undefined {
  const period = parseBillPeriod(text)
  return period.kind === 'arisan' ? findArisan(db, period.code)?.fund_id : undefined
}
