import { hasReport, requireActiveCashAccount } from '../../cash/accounts'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, inTransaction, queryAll, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { stableIdFromKey } from '../../core/ids'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { newInvalidError } from '../../shared/errors'
import { closingWords } from '../../shared/labels/closings'
import { formatRupiah } from '../../shared/money'
import { totalOf } from '../../shared/numbers'
import type { BalanceSums, BookSums } from '../ledger/balance-sums'
import { computeVivovBalances } from '../ledger/balances'
import { openingByAccount, openingByFund } from '../ledger/cash-book'
import { insertCashLink } from '../ledger/cash-links'
import { generalFundId, listActiveFunds, listBookCashAccounts, onTheseAccounts } from '../ledger/funds'
import { setOpeningBalance } from '../ledger/opening-changes'

/** Rupiah by the id of an account or a fund. */
type Amounts = Readonly<Record<string, number>>

/** What the group held, and for what, before it used the program: also what its old cash book brought. */
export function loadOpeningBalances(context: ServiceContext) {
  requirePermission(context, 'settings.manage')
  const { db } = context
  const oldBook = oldBookChanges(db)
  const held = (
    places: readonly { id: string; name: string }[],
    opening: BalanceSums,
    changes: BalanceSums,
  ) => places.map(({ id, name }) => ({ id, name, amount: (opening.get(id) ?? 0) + (changes.get(id) ?? 0) }))
  const accounts = held(listBookCashAccounts(db), openingByAccount(db), oldBook.accounts)
  return {
    accounts,
    funds: held(listActiveFunds(db), openingByFund(db), oldBook.funds),
    hasOldBook: oldBook.accounts.size > 0,
    /** By how much the group's money has changed since. */
    change: computeVivovBalances(db).total - totalOf(accounts.map(({ amount }) => amount)),
  }
}

/** By how much the rows of the old cash book changed each account and fund after their opening balances. */
function oldBookChanges(db: AppDatabase): BookSums {
  const sums = (sql: string): BalanceSums =>
    new Map(queryAll<{ id: string; amount: number }>(db, sql).map(({ id, amount }) => [id, amount]))
  return {
    accounts: sums(
      `SELECT account_id AS id, sum(CASE direction WHEN 'IN' THEN amount ELSE -amount END) AS amount
       FROM account_transactions WHERE ref_type = 'vivov_import' AND ${onTheseAccounts(db)} GROUP BY account_id`,
    ),
    funds: sums(
      `SELECT fund_id AS id, sum(amount_idr) AS amount FROM vivov_cash_links
       WHERE fee_code = 'IMPOR' AND deleted_at IS NULL GROUP BY fund_id`,
    ),
  }
}

/** May be corrected until the first closing is published. */
export function saveOpeningBalances(context: ServiceContext, accounts: Amounts, funds: Amounts): void {
  const { db, user } = context
  requirePermission(context, 'settings.manage')
  if (hasPublishedClosing(db))
    throw newInvalidError('Buku kas sudah pernah ditutup. Saldo awal tidak bisa diubah lagi.')
  requireNoReportWithChair(db)
  const onAccounts = totalOf(Object.values(accounts))
  const inFunds = totalOf(Object.values(funds))
  if (inFunds !== onAccounts) {
    throw newInvalidError(
      `Jumlah saldo awal pos dana (${formatRupiah(inFunds)}) harus sama dengan jumlah akun kas (${formatRupiah(onAccounts)})`,
    )
  }
  const oldBook = oldBookChanges(db)
  inTransaction(db, () => {
    for (const [id, amount] of Object.entries(accounts)) {
      const { name } = requireActiveCashAccount(db, id)
      const opening = beforeOldBook(amount, oldBook.accounts.get(id), name, 'Pindah akun kas')
      setOpeningBalance(db, id, opening)
    }
    const before = openingByFund(db)
    const names = new Map(listActiveFunds(db).map(({ id, name }) => [id, name]))
    for (const [fundId, amount] of Object.entries(funds)) {
      const opening = beforeOldBook(amount, oldBook.funds.get(fundId), names.get(fundId), 'Pindah pos dana')
      const difference = opening - (before.get(fundId) ?? 0)
      if (difference === 0) continue
      const id = nextOpeningLinkId(db, fundId)
      insertCashLink(context, { id, fundId, amount: difference, feeCode: 'SALDO_AWAL' })
    }
    insertAuditLog(db, user.id, 'VIVOV_OPENING', 'cash_accounts', { after: { accounts, funds } })
  })
}

/** What is stored is the balance before all entries, and the old cash book's rows are such. */
function beforeOldBook(amount: number, change = 0, name = '', moveForm = ''): number {
  if (amount >= change) return amount - change
  throw newInvalidError(
    change === 0
      ? 'Saldo awal tidak boleh minus'
      : `Menurut buku kas lama, isi "${name}" paling sedikit ${formatRupiah(change)}. Kalau uangnya sudah di tempat lain, catat lewat "${moveForm}".`,
  )
}

/**
 * Two phones that both entered opening balances can leave the funds with another sum than the accounts. The accounts
 * hold, and the general fund takes the difference.
 */
export function balanceOpeningShares(context: ServiceContext): void {
  const { db } = context
  const [onAccounts, inFunds] = [openingByAccount(db), openingByFund(db)]
  const amount = totalOf(onAccounts.values()) - totalOf(inFunds.values())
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
  if (hasReport(db)) throw newInvalidError(closingWords.withChair)
}
