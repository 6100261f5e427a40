import { requireActiveCashAccount } from '../../cash/accounts'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, inTransaction, queryOne, reviseRow } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { stableIdFromKey } from '../../core/ids'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { newInvalidError } from '../../shared/errors'
import { closingWords } from '../../shared/labels/closings'
import { formatRupiah } from '../../shared/money'
import { openingByAccount, openingByFund } from '../ledger/cash-book'
import { insertCashLink } from '../ledger/cash-links'
import { generalFundId, listActiveFunds, listBookCashAccounts } from '../ledger/funds'

/** Rupiah by the id of an account or a fund. */
type Amounts = Readonly<Record<string, number>>

/** What the group held, and for what, before it used the program. */
export function loadOpeningBalances(context: ServiceContext) {
  requirePermission(context, 'settings.manage')
  const { db } = context
  const byAccount = openingByAccount(db)
  const byFund = openingByFund(db)
  return {
    accounts: listBookCashAccounts(db).map(({ id, name }) => ({ id, name, amount: byAccount.get(id) ?? 0 })),
    funds: listActiveFunds(db).map(({ id, name }) => ({ id, name, amount: byFund.get(id) ?? 0 })),
  }
}

/** May be corrected until the first closing is published. */
export function saveOpeningBalances(context: ServiceContext, accounts: Amounts, funds: Amounts): void {
  const { db, user } = context
  requirePermission(context, 'settings.manage')
  if (hasPublishedClosing(db))
    throw newInvalidError('Buku kas sudah pernah ditutup. Saldo awal tidak bisa diubah lagi.')
  requireNoReportWithChair(db)
  if ([...Object.values(accounts), ...Object.values(funds)].some(amount => amount < 0))
    throw newInvalidError('Saldo awal tidak boleh minus')
  const onAccounts = sumOf(accounts)
  const inFunds = sumOf(funds)
  if (inFunds !== onAccounts) {
    throw newInvalidError(
      `Jumlah saldo awal pos dana (${formatRupiah(inFunds)}) harus sama dengan jumlah akun kas (${formatRupiah(onAccounts)})`,
    )
  }
  inTransaction(db, () => {
    for (const [id, amount] of Object.entries(accounts)) {
      requireActiveCashAccount(db, id)
      reviseRow(db, 'cash_accounts', id, { opening_balance: amount })
    }
    const before = openingByFund(db)
    for (const [fundId, amount] of Object.entries(funds)) {
      const difference = amount - (before.get(fundId) ?? 0)
      if (difference === 0) continue
      const id = nextOpeningLinkId(db, fundId)
      insertCashLink(context, { id, fundId, amount: difference, feeCode: 'SALDO_AWAL' })
    }
    insertAuditLog(db, user.id, 'VIVOV_OPENING', 'cash_accounts', { after: { accounts, funds } })
  })
}

/**
 * Two phones that both entered opening balances can leave the funds with another sum than the accounts. The accounts
 * hold, and the general fund takes the difference.
 */
export function balanceOpeningShares(context: ServiceContext): void {
  const { db } = context
  const [onAccounts, inFunds] = [openingByAccount(db), openingByFund(db)]
  const amount = sumOf(Object.fromEntries(onAccounts)) - sumOf(Object.fromEntries(inFunds))
  const fundId = generalFundId(db)
  // Without any share the balances were entered for another location, or their shares are still on their way.
  if (amount === 0 || !fundId || inFunds.size === 0) return
  insertCashLink(context, { id: nextOpeningLinkId(db, fundId), fundId, amount, feeCode: 'SALDO_AWAL' })
}

/** On the account, what a second phone enters takes the place of the first phone's: the fund's share must do so too. */
function nextOpeningLinkId(db: AppDatabase, fundId: string): string {
  const links = "SELECT count(*) AS count FROM vivov_cash_links WHERE fund_id = ? AND fee_code = 'SALDO_AWAL'"
  const { count } = queryOne<{ count: number }>(db, links, [fundId])!
  return stableIdFromKey(`vivov-opening|${fundId}|${count}`)
}

const sumOf = (amounts: Amounts): number => Object.values(amounts).reduce((sum, amount) => sum + amount, 0)

export const hasPublishedClosing = (db: AppDatabase): boolean =>
  queryOne(
    db,
    "SELECT 1 FROM vivov_closings WHERE status = 'TERBIT' AND deleted_at IS NULL AND location_id = ?",
    [requireStoreLocationId(db)],
  ) !== undefined

/**
 * A report is published as it was sent, and each later one opens where that ended. Opening balances are no entries that
 * could be told late: changed now, they would be missing in all reports.
 */
export function requireNoReportWithChair(db: AppDatabase): void {
  const sent =
    'SELECT 1 FROM vivov_closings WHERE snapshot_json IS NOT NULL AND deleted_at IS NULL AND location_id = ?'
  if (queryOne(db, sent, [requireStoreLocationId(db)])) throw newInvalidError(closingWords.withChair)
}
