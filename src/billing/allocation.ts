import { billLineKinds } from '../shared/labels/billing'

export interface AllocationLine {
  kind: string
  amountIdr: number
}

export interface AllocationPayment {
  id: string
  /** Negative for the correction that cancels an earlier payment. */
  amountIdr: number
  /** What of it already became the payer's credit: it must not pay for a line as well. */
  excessIdr?: number
  at: string
}

/** How one payment is spread: negative amounts are taken back from a line. */
export interface PaymentShare {
  shares: { amountIdr: number; lineIndex: number }[]
  /** What no line took; negative for what a correction takes back from there. */
  leftoverIdr: number
}

export interface PaymentAllocation {
  /** One for each payment, in their order. */
  payments: PaymentShare[]
  /** What the lines that payments go to ask for, less the discounts. */
  dueIdr: number
  paidIdr: number
  duplicates: DuplicatePaymentPair[]
}

export type DuplicatePaymentPair = [earlierId: string, laterId: string]

export const lineAllocationPriority: ReadonlyMap<string, number> = new Map(
  billLineKinds.flatMap(({ code, allocOrder }) => (allocOrder === null ? [] : [[code, allocOrder]])),
)

/** Whether payments go to lines of this kind at all. */
export const isPrioritizedLineKind = (kind: string): boolean => lineAllocationPriority.has(kind)

export const isDiscountKind = (kind: string): boolean => kind === 'DISCOUNT' || kind === 'CORRECTION'

interface OpenLine {
  lineIndex: number
  due: number
  paid: number
}

/** Spreads the payments, given in the order in which they were recorded, over the lines of their bill. */
export function allocatePaymentsOverLines(
  lines: readonly AllocationLine[],
  payments: readonly AllocationPayment[],
): PaymentAllocation {
  const open = openLines(lines)
  let excess = 0
  const shares = payments.map(({ amountIdr, excessIdr = 0 }) => {
    const applied = amountIdr - excessIdr
    const share = applied < 0 ? takeBack(open, -applied, excess) : payLines(open, applied)
    excess += share.leftoverIdr
    return share
  })
  return {
    payments: shares,
    dueIdr: open.reduce((sum, line) => sum + line.due, 0),
    paidIdr: open.reduce((sum, line) => sum + line.paid, 0),
    duplicates: findDuplicatePayments(payments),
  }
}

/** The lines in the order in which they are paid. Discounts lower the first of them first. */
function openLines(lines: readonly AllocationLine[]): OpenLine[] {
  const open = lines
    .map((line, lineIndex) => ({ ...line, lineIndex }))
    .filter(line => line.amountIdr > 0 && isPrioritizedLineKind(line.kind))
    .sort((a, b) => lineAllocationPriority.get(a.kind)! - lineAllocationPriority.get(b.kind)!)
    .map(({ lineIndex, amountIdr }) => ({ lineIndex, due: amountIdr, paid: 0 }))
  let discount = -lines.reduce((sum, line) => (isDiscountKind(line.kind) ? sum + line.amountIdr : sum), 0)
  for (const line of open) {
    if (discount <= 0) break
    const lowered = Math.min(line.due, discount)
    line.due -= lowered
    discount -= lowered
  }
  return open
}

function payLines(open: readonly OpenLine[], amount: number): PaymentShare {
  const shares: PaymentShare['shares'] = []
  let rest = amount
  for (const line of open) {
    const taken = Math.min(rest, line.due - line.paid)
    if (taken <= 0) continue
    line.paid += taken
    rest -= taken
    shares.push({ amountIdr: taken, lineIndex: line.lineIndex })
  }
  return { shares, leftoverIdr: rest }
}

/** A correction first takes what lay over, then what the last lines got. */
function takeBack(open: readonly OpenLine[], amount: number, excess: number): PaymentShare {
  const shares: PaymentShare['shares'] = []
  const fromExcess = Math.min(amount, Math.max(excess, 0))
  let rest = amount - fromExcess
  for (const line of [...open].reverse()) {
    const taken = Math.min(rest, line.paid)
    if (taken <= 0) continue
    line.paid -= taken
    rest -= taken
    shares.push({ amountIdr: -taken, lineIndex: line.lineIndex })
  }
  return { shares, leftoverIdr: -(fromExcess + rest) + 0 }
}

const DAY_MS = 86_400_000

/** Equal payments less than a day apart: one of them was probably recorded twice. */
export function findDuplicatePayments(payments: readonly AllocationPayment[]): DuplicatePaymentPair[] {
  const received = payments.filter(payment => payment.amountIdr >= 1)
  return received.flatMap((earlier, index) =>
    received
      .slice(index + 1)
      .filter(later => later.amountIdr === earlier.amountIdr && isWithinOneDay(earlier.at, later.at))
      .map((later): DuplicatePaymentPair => [earlier.id, later.id]),
  )
}

const isWithinOneDay = (a: string, b: string): boolean => Math.abs(Date.parse(a) - Date.parse(b)) < DAY_MS
