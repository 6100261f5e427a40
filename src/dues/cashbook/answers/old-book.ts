import type { ServiceContext } from '../../../core/service-context'
import type { ImportTable } from '../../../documents/tabular-file'
import { requireVivovManage } from '../../../group/rights'
import { listBookCashAccounts } from '../../ledger/funds'
import { oldBookHindrance } from '../old-book/import-old-book'
import { oldBookProblemMessages } from '../old-book/old-book-rows'
import { planOldBookImport } from '../old-book/plan-old-book'

export function loadOldBookPage(context: ServiceContext) {
  requireVivovManage(context)
  return { hindrance: oldBookHindrance(context), accounts: listBookCashAccounts(context.db) }
}

/** What an officer is shown of a file before anything is saved. */
export function previewOldBook(context: ServiceContext, table: ImportTable) {
  const { rows, movements, ...plan } = planOldBookImport(context, table)
  const wrongRows = rows
    .filter(({ problems }) => problems.length > 0)
    .map(({ rowNumber, description, problems }) => ({
      rowNumber,
      title: [`Baris ${rowNumber}`, description].filter(Boolean).join(' · '),
      problems: problems.map(code => oldBookProblemMessages[code]),
    }))
  return { ...plan, wrongRows, entries: movements.length, canSave: rows.length > 0 && wrongRows.length === 0 }
}
