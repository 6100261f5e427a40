import { editionConfig } from '../../core/config'
import type { ServiceContext } from '../../core/service-context'
import { requireNotCollectorForOutflow } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import { formatRupiah } from '../../shared/money'
import { rejectUnbrokenNik } from '../../shared/nik'
import { trimToNull } from '../../shared/text'
import { fundBalance } from '../ledger/balances'
import { generalFundId } from '../ledger/funds'

/** What the rules look at. */
export interface ExpenseFacts {
  amount: number
  /** Empty until one is chosen. */
  fundId: string
  hasPhoto: boolean
  noReceiptReason?: string
}

/** What the rules say of an expense; the form shows it while the officer types. */
export interface ExpenseCheck {
  /** Why it can't be recorded. */
  message: string | null
  /** What the general fund lends, because the chosen fund holds too little. */
  borrow: number
  /** The general fund itself holds too little: it goes below zero. */
  generalGoesMinus: boolean
  /** The chair must agree, now or later. */
  needsApproval: boolean
}

export function checkExpenseDraft(context: ServiceContext, expense: ExpenseFacts): ExpenseCheck {
  requireNotCollectorForOutflow(context)
  const { db } = context
  const message = refusalOf(expense)
  if (message) return { message, borrow: 0, generalGoesMinus: false, needsApproval: false }
  const { amount, fundId } = expense
  const balance = fundBalance(db, fundId)
  const short = balance < amount
  // Without a general fund nobody could lend.
  const isGeneral = fundId === (generalFundId(db) ?? fundId)
  const borrow = short && !isGeneral ? amount - Math.max(balance, 0) : 0
  return {
    message: null,
    borrow,
    generalGoesMinus: short && isGeneral,
    needsApproval: amount >= editionConfig.defaults.approvalAtIdr || borrow > 0,
  }
}

function refusalOf({ amount, fundId, hasPhoto, noReceiptReason }: ExpenseFacts): string | undefined {
  const { receiptPhotoAtIdr } = editionConfig.defaults
  if (amount < 1) return 'Nominal harus lebih dari 0'
  if (amount >= receiptPhotoAtIdr && !hasPhoto && !isReceiptReason(noReceiptReason))
    return `Uang keluar mulai ${formatRupiah(receiptPhotoAtIdr)} wajib foto nota, atau pilih "Nota tidak ada" dan tulis alasannya`
  if (!fundId) return 'Pilih pos dana'
  return undefined
}

/** Whether the text says why there is no receipt. */
export const isReceiptReason = (text: string | null | undefined): boolean => (text ?? '').trim().length >= 3

/** What an officer wrote beside an amount, fit to be stored; nothing when it is blank. */
export function cleanExpenseText(text: string | undefined, longest: number, label: string): string | null {
  const cleaned = trimToNull(text)
  if (cleaned && cleaned.length > longest) throw newInvalidError(`${label} paling banyak ${longest} huruf`)
  rejectUnbrokenNik(cleaned)
  return cleaned
}
