/*
 * Shows where a group's money lies, by fund and by cash account, and lets both be changed. The
 * loader joins computed balances with the stored funds and accounts. The two save functions share
 * one path: check the right, clean the name, then write the row and its audit entry in one
 * transaction, so that neither stands without the other. With an id they revise a row, without one
 * they insert it, and both answer the id. Transfers are handed on once the right is checked.
 */
import { type TransferInput, transferBetweenAccounts } from '../../cash/transfers'
import { insertAuditLog } from '../../core/audit-log'
import { insertRow, inTransaction, reviseRow } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { newId } from '../../core/ids'
import { hasPermission, requirePermission, type ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { isArisanGroupLocation } from '../../group/group-kind'
import { nextSort } from '../../group/next-sort'
import { canManageVivov, requireFinanceView, requireNotCollectorForOutflow } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import { computeVivovBalances } from '../ledger/balances'
import { isFundNameTaken, listActiveFunds, listBookCashAccounts } from '../ledger/funds'

/** The group's money from both sides. */
export function loadFundsAndAccounts(context: ServiceContext) {
  requireFinanceView(context)
  const { db } = context
  const balances = computeVivovBalances(db)
  // Keyed by id for the join below. A balance line that has no fund here gets target 0 and isFund
  // false.
  const funds = new Map(listActiveFunds(db).map(fund => [fund.id, fund]))
  // An account among the balances must have its entry here, as the join takes its type without a
  // fallback.
  const types = new Map(listBookCashAccounts(db).map(({ id, type }) => [id, type]))
  return {
    /** The residents' deposits stand among them, but aren't a fund that could be changed. */
    funds: balances.funds.map(line => ({
      ...line,
      target: funds.get(line.id)?.target ?? 0,
      isFund: funds.has(line.id),
    })),
    accounts: balances.accounts.map(line => ({ ...line, type: types.get(line.id)! })),
    canManageFunds: canManageVivov(context),
    canManageAccounts: hasPermission(context, 'settings.manage'),
  }
}

export interface FundInput {
  /** Left out for a new fund. */
  id?: string
  name: string
  /**
   * In rupiah. 0 is accepted, a negative target is refused.
   */
  target: number
}

export function saveFund(context: ServiceContext, { id, name: typedName, target }: FundInput): string {
  const { db, user } = context
  requireNotCollectorForOutflow(context)
  const name = requireName(typedName, 'pos dana')
  if (target < 0) throw newInvalidError('Target tidak valid')
  const locationId = requireStoreLocationId(db)
  if (isFundNameTaken(db, locationId, name, id)) throw newInvalidError(`Pos dana "${name}" sudah ada`)
  const now = nowIso()
  return inTransaction(db, () => {
    // An empty id counts as none, so it leads to a new fund.
    if (id) {
      // Only name and target are revised; the fund keeps its kind, its place in the order and its
      // location.
      reviseRow(db, 'vivov_funds', id, { name, target_idr: target })
      insertAuditLog(db, user.id, 'UPDATE', 'vivov_funds', { entityId: id, after: { name, target } })
      return id
    }
    const fund = {
      id: newId(),
      location_id: locationId,
      name,
      kind: 'TERIKAT',
      target_idr: target,
      sort: nextSort(db, 'vivov_funds', locationId),
    }
    insertRow(db, 'vivov_funds', { ...fund, created_at: now, updated_at: now })
    insertAuditLog(db, user.id, 'CREATE', 'vivov_funds', { entityId: fund.id, after: { name } })
    return fund.id
  })
}

export interface CashAccountInput {
  /** Left out for a new account. */
  id?: string
  name: string
  /** Of a new account: it never changes. */
  type?: string
}

/**
 * Checked for new accounts only. On a change, a type that is passed in is ignored and never
 * written.
 */
const newAccountTypes = ['BANK', 'EWALLET', 'CASH']

export function saveCashAccount(
  context: ServiceContext,
  { id, name: typedName, type = 'BANK' }: CashAccountInput,
): string {
  const { db, user } = context
  requirePermission(context, 'settings.manage')
  const name = requireName(typedName, 'akun kas')
  if (!id && !newAccountTypes.includes(type)) throw newInvalidError('Jenis akun kas tidak dikenal')
  const now = nowIso()
  return inTransaction(db, () => {
    if (id) {
      reviseRow(db, 'cash_accounts', id, { name })
      insertAuditLog(db, user.id, 'UPDATE', 'cash_accounts', { entityId: id, after: { name } })
      return id
    }
    const newAccount = newId()
    // Outside a group's location the account is stored with no location at all.
    const location_id = isArisanGroupLocation(db) ? requireStoreLocationId(db) : null
    insertRow(db, 'cash_accounts', {
      id: newAccount,
      name,
      type,
      location_id,
      created_at: now,
      updated_at: now,
    })
    insertAuditLog(db, user.id, 'CREATE', 'cash_accounts', { entityId: newAccount, after: { name, type } })
    return newAccount
  })
}

/**
 * Trims before it measures, so "  ab  " counts as 2 and is refused, while 3 and 40 still pass.
 * Callers must store the answer, not what was typed.
 */
function requireName(typed: string, what: string): string {
  const name = typed.trim()
  if (name.length < 3 || name.length > 40) throw newInvalidError(`Nama ${what} 3 sampai 40 huruf`)
  return name
}

/** Money that changes its place stays with its funds. */
export function transferBetweenCashAccounts(context: ServiceContext, transfer: TransferInput): string {
  requireNotCollectorForOutflow(context)
  return transferBetweenAccounts(context, transfer)
}
