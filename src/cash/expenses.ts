/*
 * Records money paid out as an expense and cancels it again, each in one transaction, so the
 * expense row, the ledger, the shift's cash and the audit log change together or not at all.
 * Recording first asks the shift for the cash and stores which shift gave it; cancelling relies on
 * that stored shift to decide where the money returns. A cancelled expense keeps its row and is
 * marked by `voided_at`, while a reversing entry balances the ledger.
 */
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryOne, updateRows } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { nextDocumentNumber } from '../core/document-numbers'
import { actIds, newId } from '../core/ids'
import type { Row } from '../core/schema/rows'
import { hasPermission, requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { newInvalidError, newNotFoundError } from '../shared/errors'
import { trimToNull } from '../shared/text'
import { ensureLocationDrawerAccount, insertAccountTransaction, requireActiveCashAccount } from './accounts'
import { voidCommissionPayoutsOfExpense } from './commission-payouts'
import { takeBackCausedDifference } from './differences/caused-differences'
import { takeCashFromShift } from './shift-cash'
import { insertCashMovement } from './shifts'

export type Expense = Row<'expenses'>

export interface ExpenseInput {
  /** The drawer at hand when left out. */
  accountId?: string
  /**
   * Above 0, or the expense is refused. The ledger keeps the sign apart, in `direction`.
   */
  amount: number
  /** What the money was for. */
  category: string
  note?: string
  payee?: string
}

export interface RecordedExpense {
  id: string
  number: string
  /** The shift whose drawer gave the cash. */
  shiftId: string | undefined
}

export function recordExpense(context: ServiceContext, input: ExpenseInput): RecordedExpense {
  const { db, user } = context
  const { amount } = input
  // Either permission is enough. The second is demanded only when the first is lacking, so a
  // refusal comes from the check on `shift.manage`.
  if (!hasPermission(context, 'finance.manage')) requirePermission(context, 'shift.manage')
  const category = input.category.trim()
  if (category === '') throw newInvalidError('Kategori wajib diisi')
  if (amount <= 0) throw newInvalidError('Nominal harus lebih dari 0')
  const payee = trimToNull(input.payee)
  const note = trimToNull(input.note)
  return inTransaction(db, () => {
    const locationId = requireStoreLocationId(db)
    // An empty string counts as left out too, because `||` is used and not `??`.
    const accountId = input.accountId || ensureLocationDrawerAccount(db, locationId)
    requireActiveCashAccount(db, accountId)
    // One time for all the rows, so that the expense, its ledger entry and the shift movement
    // agree. Cancelling later passes this time on to find the counts made since.
    const at = nowIso()
    const id = newId()
    const number = nextDocumentNumber(db, 'EXP')
    const reason = `${number} · ${category}`
    // Comes before the expense row is written, as that row stores the shift that gave the cash.
    // Without such a shift the expense still goes through, with a null `shift_id`.
    const shiftId = takeCashFromShift(context, accountId, { amount, reason, at })
    insertRow(db, 'expenses', {
      id,
      number,
      at,
      category,
      amount,
      account_id: accountId,
      payee,
      note,
      user_id: user.id,
      location_id: locationId,
      shift_id: shiftId ?? null,
      created_at: at,
      updated_at: at,
    })
    insertAccountTransaction(db, {
      account_id: accountId,
      at,
      direction: 'OUT',
      amount,
      category: 'EXPENSE',
      ref_type: 'expense',
      ref_id: id,
      note: payee ? `${reason} · ${payee}` : reason,
      user_id: user.id,
    })
    insertAuditLog(db, user.id, 'CREATE', 'expenses', {
      entityId: id,
      after: { category, amount, accountId, payee, note, prive: false, photoUrl: null, number, locationId },
    })
    return { id, number, shiftId }
  })
}

/** Puts the money of an expense back where it came from. */
export function voidExpense(context: ServiceContext, id: string, typedReason: string): void {
  const { db, user } = context
  // Not the permission that recording asks for, so someone who may record an expense can still be
  // refused here.
  requirePermission(context, 'customers.manage')
  const reason = typedReason.trim()
  if (reason === '') throw newInvalidError('Alasan pembatalan wajib diisi')
  inTransaction(db, () => {
    // Read inside the transaction, so that the check for an earlier cancellation and the mark set
    // below belong together.
    const expense = requireLiveExpense(db, id)
    const at = nowIso()
    // The old note is kept in front: `pos ronda` cancelled for `salah` becomes `pos ronda —
    // Dibatalkan: salah`. A null note is dropped by the filter.
    const note = [expense.note, `Dibatalkan: ${reason}`].filter(Boolean).join(' — ')
    updateRows(db, 'expenses', { voided_at: at, note, updated_at: at }, 'id = ?', [id])
    returnMoney(context, expense, reason, at)
    insertAuditLog(db, user.id, 'VOID', 'expenses', {
      entityId: id,
      before: { voidedAt: null },
      after: { voidedAt: at, reason },
      note: reason,
    })
    voidCommissionPayoutsOfExpense(db, id, reason, at)
  })
}

function requireLiveExpense(db: AppDatabase, id: string): Expense {
  const expense = queryOne<Expense>(db, 'SELECT * FROM expenses WHERE id = ?', [id])
  if (!expense) throw newNotFoundError('Pengeluaran')
  if (expense.voided_at) throw newInvalidError('Pengeluaran sudah dibatalkan')
  return expense
}

function returnMoney(context: ServiceContext, expense: Expense, reason: string, at: string): void {
  const { db, user } = context
  const { id, number, amount, account_id, shift_id } = expense
  // Two phones may cancel the same expense while they are offline: the money comes back once.
  const ids = actIds(`expense-void|${id}`)
  insertAccountTransaction(db, {
    id: ids('account_transactions'),
    account_id,
    at,
    direction: 'IN',
    amount,
    category: 'EXPENSE',
    ref_type: 'expense_void',
    ref_id: id,
    note: `Batal ${number}: ${reason}`,
    user_id: user.id,
  })
  // The figures of a shift that was counted meanwhile stay as they are.
  if (shift_id && queryOne(db, "SELECT 1 FROM shifts WHERE id = ? AND status = 'OPEN'", [shift_id])) {
    // Gives the open shift back the full amount, so its expected cash rises again along with the
    // ledger.
    insertCashMovement(context, {
      id: ids('cash_movements'),
      shift_id,
      type: 'IN',
      amount,
      reason: `Batal ${number}`,
      at,
    })
  }
  // Must follow the ledger entry above, since it looks for cancellations already booked and takes
  // the account from the newest ledger row. Say 10,000 was noted but never paid: the count found
  // 10,000 too much and booked it in. Cancelling books 10,000 in once more, so the count's booking
  // is taken out again. The expense's own time is passed, not that of the cancellation, because
  // only a count made after recording can have met the mistake.
  takeBackCausedDifference(context, shift_id, expense.at)
}
