/*
 * Writes a group's old cash book into the ledger in one transaction, or answers why that can't be
 * done. The reasons run from final to curable: a closing or an earlier import blocks for good,
 * while typed opening balances can still be emptied. The plan made from the file supplies the
 * openings and dated rows, and what is written for them is also what later marks the book as
 * imported.
 */
import { hasReport, insertAccountTransaction, requireActiveCashAccount } from '../../../cash/accounts'
import { insertAuditLog } from '../../../core/audit-log'
import { type AppDatabase, inTransaction, queryAll, queryOne } from '../../../core/database'
import { actIds, stableIdFromKey } from '../../../core/ids'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import type { ImportTable } from '../../../documents/tabular-file'
import { groupZoneNoonTimestamp } from '../../../group/days'
import { inTheseBooks } from '../../../group/group-kind'
import { requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { newInvalidError } from '../../../shared/errors'
import { closingWords } from '../../../shared/labels/closings'
import { openingByAccount } from '../../ledger/cash-book'
import { insertCashLink } from '../../ledger/cash-links'
import { onTheseAccounts } from '../../ledger/funds'
import { setOpeningBalance } from '../../ledger/opening-changes'
import { hasPublishedClosing, requireNoReportWithChair } from '../opening-balances'
import {
  type OldBookPlan,
  type OldBookRow,
  type OwnersWord,
  openingTotal,
  planOldBookImport,
} from './plan-old-book'
import { oldBookProblemMessages } from './row-problems'

/*
 * The ids of what an import writes follow from the file: when two phones take it before they meet, it counts once.
 */

/** A second file would be refused. */
export const whenOldBookIsTooLong =
  'Buku kas hanya bisa diimpor sekali: hapus bulan-bulan terlama, lalu tulis saldo akhirnya sebagai "Saldo awal".'

/** Why the group's old cash book can't be imported any more; nothing while it can. */
export function oldBookImportBlock(db: AppDatabase): string | undefined {
  if (hasPublishedClosing(db)) return 'Buku kas sudah pernah ditutup. Riwayat lama tidak bisa diimpor lagi.'
  // Both traces are needed: dated rows leave account transactions, but a file with opening rows
  // alone leaves only cash links.
  if (hasImportedMovements(db) || hasImportedOpenings(db)) return 'Riwayat buku kas sudah pernah diimpor.'
  return undefined
}

/**
 * Finds the ref_type that insertOldMovement writes. Change the two together, or a second import
 * would no longer be noticed.
 */
const hasImportedMovements = (db: AppDatabase): boolean =>
  queryOne(
    db,
    `SELECT 1 FROM account_transactions WHERE ref_type = 'vivov_import' AND ${onTheseAccounts(db)} LIMIT 1`,
  ) !== undefined

/** A file may hold nothing else. */
const hasImportedOpenings = (db: AppDatabase): boolean =>
  queryAll<{ id: string }>(db, `SELECT id FROM vivov_funds WHERE ${inTheseBooks(db, 'location_id')}`).some(
    ({ id }) => queryOne(db, 'SELECT 1 FROM vivov_cash_links WHERE id = ?', [importedOpeningId(id)]),
  )

/**
 * One id per fund, without the amount or the row, so hasImportedOpenings can work it out again
 * from the fund alone. Another prefix would hide imports that were already made.
 */
const importedOpeningId = (fundId: string): string => stableIdFromKey(`vivov-import-opening|${fundId}`)

/**
 * The same, and what an officer can clear away: the book brings its own opening balances, and with typed ones beside
 * them the money would count twice.
 */
export function oldBookHindrance(context: ServiceContext): string | undefined {
  const { db } = context
  const block = oldBookImportBlock(db)
  // A block goes first, since emptying the opening balances would not lift it.
  if (block || openingByAccount(db).size === 0) return block
  if (hasReport(db)) return closingWords.withChair
  const clear = hasPermission(context, 'settings.manage')
    ? 'Kosongkan dulu "Saldo awal" di tab Kas'
    : 'Minta pemilik atau admin mengosongkan "Saldo awal"'
  return `Saldo awal sudah diisi. Buku kas lama membawa saldonya sendiri, jadi uangnya akan terhitung dua kali. ${clear}, lalu impor.`
}

/** Once, and all of it or nothing; answers how many dated rows it wrote. */
export function importOldCashBook(
  context: ServiceContext,
  file: ImportTable,
  accountId: string,
  word: OwnersWord,
): number {
  requireVivovManage(context)
  const { db, user } = context
  return inTransaction(db, () => {
    // Judged inside the transaction, before anything is written: the import's own links and
    // opening balance would otherwise count as hindrances.
    const hindrance = oldBookHindrance(context)
    if (hindrance) throw newInvalidError(hindrance)
    const plan = planOldBookImport(context, file, word)
    // Comes before the account check, so a faulty file is named even when no account was chosen.
    requireSavable(plan)
    requireActiveCashAccount(db, accountId)
    const { movements, months } = plan
    const opening = openingTotal(plan)
    // With no opening money the account's opening balance stays untouched, so a report with the
    // chair is no obstacle then.
    if (opening !== 0) requireNoReportWithChair(db)
    // Openings carry no day of their own and take that of the first movement, or today when there
    // are no movements.
    const firstDay = onDay(db, movements[0]?.date ?? todayKeyInZone(db))
    for (const { fundId, amount } of plan.openings)
      insertCashLink(context, {
        id: importedOpeningId(fundId),
        fundId,
        amount,
        feeCode: 'SALDO_AWAL',
        ...firstDay,
      })
    for (const [index, row] of movements.entries()) {
      context.progress(index, movements.length)
      insertOldMovement(context, row, accountId)
    }
    // Last: by the rows before it, another phone knows that an old book brings this amount.
    if (opening !== 0) setOpeningBalance(db, accountId, opening)
    insertAuditLog(db, user.id, 'VIVOV_CASH_IMPORT', 'vivov_cash_links', {
      after: {
        entries: movements.length,
        opening,
        account: accountId,
        months: JSON.stringify(months.map(({ month }) => month)),
      },
    })
    // Openings are not counted: a file that holds nothing else answers 0 and is still an import.
    return movements.length
  })
}

/**
 * A hindrance of the whole file goes before row problems. Of those, only the first code of the
 * first faulty row is told.
 */
function requireSavable({ hindrance, rows }: OldBookPlan): void {
  if (hindrance) throw newInvalidError(hindrance)
  const wrong = rows.find(({ problems }) => problems.length > 0)
  if (wrong) throw newInvalidError(`Baris ${wrong.rowNumber}: ${oldBookProblemMessages[wrong.problems[0]]}`)
}

/**
 * Expects a day as YYYY-MM-DD: 2026-07-05 gives the period 2026-07.
 */
const onDay = (db: AppDatabase, day: string) => ({
  period: day.slice(0, 7),
  at: groupZoneNoonTimestamp(db, day),
})

function insertOldMovement(context: ServiceContext, row: OldBookRow, accountId: string): void {
  const { db, user } = context
  const { rowNumber, date, name, fundId } = row
  // Signed for the cash link: 1,800,000 out becomes -1,800,000. The account transaction below
  // takes the size and puts the sign into its direction.
  const amount = row.moneyIn - row.moneyOut
  // The row number keeps two equal rows apart. The account is not in the key, so it has no part in
  // the ids.
  const ids = actIds(['vivov-import', fundId, rowNumber, date, amount, name].join('|'))
  const linkId = ids('vivov_cash_links')
  const { period, at } = onDay(db, date)
  insertCashLink(context, { id: linkId, fundId, amount, feeCode: 'IMPOR', period, at })
  const direction = amount > 0 ? 'IN' : 'OUT'
  insertAccountTransaction(db, {
    id: ids('account_transactions'),
    account_id: accountId,
    at,
    direction,
    amount: Math.abs(amount),
    category: `OTHER_${direction}`,
    ref_type: 'vivov_import',
    ref_id: linkId,
    note: name,
    user_id: user.id,
  })
}
