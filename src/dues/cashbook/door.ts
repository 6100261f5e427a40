import { read, write } from '../../app/door'
import { loadCashTab } from './answers/cash-tab'
import { loadExpenseDetail, loadMoneyForm } from './answers/money-forms'
import { cashInHand, handOverCash } from './collectors/collector-cash'
import { loadCollectorBlocks, setCollectorBlocks } from './collectors/collectors'
import { loadCollectRound } from './collectors/houses-to-collect'
import { checkExpenseDraft } from './expense-rules'
import { approveExpenseLater, cancelVivovExpense, recordVivovExpense } from './expenses'
import { moveBetweenFunds } from './fund-moves'
import {
  loadFundsAndAccounts,
  saveCashAccount,
  saveFund,
  transferBetweenCashAccounts,
} from './funds-and-accounts'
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
