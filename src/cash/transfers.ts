/*
 * Moves an amount between two cash accounts as a pair of ledger lines, OUT of the first and IN to
 * the second, which share one id, one instant and one note. The permission and the input are
 * checked before any database work. The lines, the change to the shift's cash and the audit entry
 * then run inside one transaction, together with the reading of both accounts.
 */
import { insertAuditLog } from '../core/audit-log'
import { inTransaction } from '../core/database'
import { newId } from '../core/ids'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { newInvalidError } from '../shared/errors'
import { trimToNull } from '../shared/text'
import { insertAccountTransaction, requireActiveCashAccount } from './accounts'
import { takeCashFromShift } from './shift-cash'

export interface TransferInput {
  fromAccountId: string
  toAccountId: string
  amount: number
  note: string
}

/** Moves money between two accounts; answers the transfer's id. */
export function transferBetweenAccounts(
  context: ServiceContext,
  { fromAccountId, toAccountId, amount, note }: TransferInput,
): string {
  const { db, user } = context
  requirePermission(context, 'customers.manage')
  if (fromAccountId === toAccountId) throw newInvalidError('Akun asal dan tujuan harus berbeda')
  if (amount <= 0) throw newInvalidError('Nominal harus lebih dari 0')
  return inTransaction(db, () => {
    const from = requireActiveCashAccount(db, fromAccountId)
    const to = requireActiveCashAccount(db, toAccountId)
    // One id serves as ref_id and transfer_group_id on both lines and as the audit entity, so
    // either line leads to the other.
    const id = newId()
    const at = nowIso()
    // Ledger lines need a readable reason, while the audit keeps what was typed: a blank note
    // between Kas and Bank is stored as "Transfer Kas → Bank" on the lines and as null in the
    // audit.
    const typedNote = trimToNull(note)
    const reason = typedNote ?? `Transfer ${from.name} → ${to.name}`
    for (const [account, direction] of [
      [from, 'OUT'],
      [to, 'IN'],
    ] as const) {
      insertAccountTransaction(db, {
        account_id: account.id,
        at,
        direction,
        amount,
        category: 'TRANSFER',
        ref_type: 'transfer',
        ref_id: id,
        transfer_group_id: id,
        note: reason,
        user_id: user.id,
      })
    }
    // What comes into the drawer enters no shift: the count knows of it.
    takeCashFromShift(context, from.id, { amount, reason, at })
    insertAuditLog(db, user.id, 'TRANSFER', 'account_transactions', {
      entityId: id,
      after: { fromAccountId, toAccountId, amount, note: typedNote },
    })
    return id
  })
}
