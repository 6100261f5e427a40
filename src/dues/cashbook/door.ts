/*
 * Gathers the operations of the cash book into one object, in which a handler is wrapped by `read`
 * when it answers something and by `write` when it changes the books. A handler such as
 * `recordVivovExpense` takes the service context first and the caller's own arguments after it,
 * and checks rights and amounts itself, so little is decided here. The exceptions are the small
 * inline handlers, which fill in an argument or put an answer together.
 */
import { read, write } from '../../app/door'
import { opensShiftsByItself } from '../../cash/auto-shifts'
import { takingFile, xlsxFile } from '../../documents/named-file'
import { undoArisanPayout } from '../arisan/payouts'
import { loadCashTab } from './answers/cash-tab'
import { checkTypedExpense } from './answers/expense-check'
import { loadExpenseDetail, loadMoneyForm } from './answers/money-forms'
import { loadOldBookPage, previewOldBook } from './answers/old-book'
import { cashInHand, handOverCash } from './collectors/collector-cash'
import { loadCollectorBlocks, setCollectorBlock } from './collectors/collectors'
import { loadCollectRound } from './collectors/houses-to-collect'
import { approveExpenseLater, cancelVivovExpense, recordVivovExpense } from './expenses'
import { moveBetweenFunds } from './fund-moves'
import {
  loadFundsAndAccounts,
  saveCashAccount,
  saveFund,
  transferBetweenCashAccounts,
} from './funds-and-accounts'
import { importOldCashBook, whenOldBookIsTooLong } from './old-book/import-old-book'
import { buildOldBookTemplate } from './old-book/old-book-columns'
import { readRemainder } from './old-book/plan-old-book'
import { loadOpeningBalances, saveOpeningBalances } from './opening-balances'
import { recordOtherIncome } from './other-income'

/**
 * Cancelling has its own handler so that a caller gives only the id and the reason.
 * `undoArisanPayout` is filled in here and runs inside the transaction of `cancelVivovExpense`, so
 * if it throws, the voided expense and the returned fund shares are rolled back with it. The three
 * entries that take the old book's file pass the same `customers.manage` and the same too-long
 * handler; keep them alike, or a file could pass the preview and be refused at the import.
 */
export const cashbook = {
  tab: read(loadCashTab),

  /** For all forms that record money. */
  moneyForm: read(loadMoneyForm),
  checkExpense: read(checkTypedExpense),
  recordExpense: write(recordVivovExpense),
  recordIncome: write(recordOtherIncome),
  moveFunds: write(moveBetweenFunds),
  transfer: write(transferBetweenCashAccounts),

  expense: read(loadExpenseDetail),
  approveExpense: write(approveExpenseLater),
  cancelExpense: write((context, id: string, reason: string) =>
    cancelVivovExpense(context, id, reason, undoArisanPayout),
  ),

  fundsAndAccounts: read(loadFundsAndAccounts),
  saveFund: write(saveFund),
  saveAccount: write(saveCashAccount),
  openingBalances: read(loadOpeningBalances),
  saveOpeningBalances: write(saveOpeningBalances),

  oldBook: read(loadOldBookPage),
  oldBookTemplate: read(() => xlsxFile('templat-buku-kas', buildOldBookTemplate())),
  oldBookRemainder: read(takingFile('customers.manage', readRemainder, whenOldBookIsTooLong)),
  previewOldBook: read(takingFile('customers.manage', previewOldBook, whenOldBookIsTooLong)),
  importOldBook: write(takingFile('customers.manage', importOldCashBook, whenOldBookIsTooLong)),

  collectRound: read(loadCollectRound),
  ownCash: read(context => ({
    holder: context.user.name,
    cash: cashInHand(context),
    opensByItself: opensShiftsByItself(context.db),
  })),
  handOver: write(handOverCash),
  collectorBlocks: read(loadCollectorBlocks),
  setCollectorBlock: write(setCollectorBlock),
}
