import { read, write } from '../../app/door'
import { loadCashTab } from './cash-tab'
import { cashInHand, handOverCash } from './collector-cash'
import { loadCollectorBlocks, setCollectorBlocks } from './collectors'
import { checkExpenseDraft } from './expense-rules'
import { approveExpenseLater, cancelVivovExpense, recordVivovExpense } from './expenses'
import { moveBetweenFunds } from './fund-moves'
import {
  loadFundsAndAccounts,
  saveCashAccount,
  saveFund,
  transferBetweenCashAccounts,
} from './funds-and-accounts'
import { loadCollectRound } from './houses-to-collect'
import { loadExpenseDetail, loadMoneyForm } from './money-forms'
import { loadOpeningBalances, saveOpeningBalances } from './opening-balances'
import { recordOtherIncome } from './other-income'

export const cashbook = {
  tab: read(loadCashTab),

  /** For all forms that record money. */
  moneyForm: read(loadMoneyForm),
  checkExpense: read(checkExpenseDraft),
  recordExpense: write(recordVivovExpense),
  recordIncome: write(recordOtherIncome),
  moveFunds: write(moveBetweenFunds),
  transfer: write(transferBetweenCashAccounts),

  expense: read(loadExpenseDetail),
  approveExpense: write(approveExpenseLater),
  cancelExpense: write(cancelVivovExpense),

  fundsAndAccounts: read(loadFundsAndAccounts),
  saveFund: write(saveFund),
  saveAccount: write(saveCashAccount),
  openingBalances: read(loadOpeningBalances),
  saveOpeningBalances: write(saveOpeningBalances),

  collectRound: read(loadCollectRound),
  ownCash: read(context => ({ holder: context.user.name, cash: cashInHand(context) })),
  handOver: write(handOverCash),
  collectorBlocks: read(loadCollectorBlocks),
  setCollectorBlocks: write(setCollectorBlocks),
}
