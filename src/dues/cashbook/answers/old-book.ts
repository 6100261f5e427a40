import type { ServiceContext } from '../../../core/service-context'
import type { ImportTable } from '../../../documents/tabular-file'
import { requireVivovManage } from '../../../group/rights'
import { hasUnheardPhone } from '../../../group/unheard-phones'
import { computeVivovBalances } from '../../ledger/balances'
import { listBookCashAccounts } from '../../ledger/funds'
import { oldBookHindrance } from '../old-book/import-old-book'
import { type OldBookRow, type OwnersWord, openingTotal, planOldBookImport } from '../old-book/plan-old-book'
import { oldBookProblemMessages } from '../old-book/row-problems'

export function loadOldBookPage(context: ServiceContext) {
  requireVivovManage(context)
  const { db } = context
  return {
    hindrance: oldBookHindrance(context),
    accounts: listBookCashAccounts(db),
    unheardPhone: hasUnheardPhone(db),
  }
}

/**
 * What an officer is shown of a file before anything is saved. The months come only once they are right: she would
 * take the program's own sum for that of her book.
 */
export function previewOldBook(context: ServiceContext, table: ImportTable, word: OwnersWord) {
  const { rows, difference, hindrance, notes, ...plan } = planOldBookImport(context, table, word)
  const toMend = rows.filter(({ problems }) => problems.length > 0).length
  const canSave = !hindrance && toMend === 0
  const saved = plan.months.at(-1)?.balance ?? openingTotal(plan)
  return {
    canSave,
    saved,
    /** With what was recorded since: money that the book tells too would count twice. */
    balanceToday: plan.hasRecordedMoney ? computeVivovBalances(context.db).total + saved : undefined,
    hindrance,
    difference,
    notes,
    toMend,
    entries: plan.movements.length,
    openings: canSave ? plan.openings : [],
    months: canSave ? plan.months : [],
    leftOut: rows.filter(({ isCounted }) => !isCounted).map(({ rowNumber }) => rowNumber),
    rows: likeliestFirst(rows, difference).map(({ problems, ...row }) => ({
      ...row,
      problems: problems.map(code => oldBookProblemMessages[code]),
    })),
  }
}

/** The rows that may be why a book is off. One that is right shows only what it doesn't count. */
function likeliestFirst(rows: readonly OldBookRow[], difference: number): OldBookRow[] {
  function rank({ isCounted, moneyIn, moneyOut, problems }: OldBookRow): number {
    const change = isCounted ? moneyOut - moneyIn : moneyIn - moneyOut
    const stillOff = difference === 0 ? 1 : Math.abs(difference + change)
    return problems.length > 0 ? Math.min(stillOff, 0.5) : stillOff
  }
  return rows
    .filter(({ isCounted, problems }) => difference !== 0 || !isCounted || problems.length > 0)
    .sort((a, b) => rank(a) - rank(b))
}
