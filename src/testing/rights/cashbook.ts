/*
 * Says who may see the books, record and approve money in them, and carry cash as a collector.
 */
import { billViewers, financeViewers, managers, owner, type Rights, signedIn } from './askers'

/**
 * The reader sees expenses, funds and accounts but not `collectRound`, which shows who owes; the
 * clerk is the other way round. `ownCash` and `handOver` concern the asker's own cash, so even the
 * stranger is let in.
 */
export const cashbook: Rights<'cashbook'> = {
  tab: { may: signedIn, args: () => [] },
  moneyForm: { may: managers, args: () => [] },
  checkExpense: { may: managers, args: k => [{ amount: 1000, fundId: k.fundId, hasPhoto: true }] },
  recordExpense: { may: managers },
  recordIncome: { may: managers },
  moveFunds: { may: managers },
  transfer: { may: managers },
  expense: { may: financeViewers, args: k => [k.expenseId] },
  approveExpense: { may: managers, args: k => [k.expenseId] },
  cancelExpense: { may: managers, args: k => [k.expenseId, 'salah catat'] },
  fundsAndAccounts: { may: financeViewers, args: () => [] },
  saveFund: { may: managers },
  saveAccount: { may: managers },
  openingBalances: { may: owner, args: () => [] },
  saveOpeningBalances: { may: owner },
  collectRound: { may: ['collector', ...billViewers], args: () => [''] },
  ownCash: { may: signedIn, args: () => [] },
  handOver: { may: signedIn, args: () => [0] },
  collectorBlocks: { may: managers, args: () => [] },
  setCollectorBlocks: { may: owner },
}
