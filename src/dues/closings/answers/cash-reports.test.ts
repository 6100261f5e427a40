/*
 * Checks which periods are offered for closing to a group that starts late, and that they can then
 * be closed. It runs once with months and once with weeks. An expense and an income are recorded
 * and later undone, another income stays, and an old cash book with earlier entries is imported at
 * the end. The list must begin with the money that stands, then reach back to the book.
 */
import { expect, test } from 'vitest'
import { queryAll } from '../../../core/database'
import type { GroupKind } from '../../../shared/group-kinds'
import { aTable } from '../../../testing/files'
import { aGroup, moveClock } from '../../../testing/group'
import { cancelVivovExpense, recordVivovExpense } from '../../cashbook/expenses'
import { importOldCashBook } from '../../cashbook/old-book/import-old-book'
import { recordOtherIncome } from '../../cashbook/other-income'
import { refundSaleFromFunds } from '../../cashbook/sale-returns'
import { generalFundId, listBookCashAccounts } from '../../ledger/funds'
import { publishClosing } from '../closing-steps'
import { loadReportPeriods } from './cash-reports'
import { loadClosingPage } from './closing-page'

interface Beginning {
  kind: GroupKind
  /** The first is of the time before the money that stands, as is the old book. */
  days: [tried: string, earned: string]
  /**
   * Written day first: 5/12/2024 belongs to 2024-12, and 12/3/2025 to week 11.
   */
  book: [first: string, last: string]
  ended: string[]
  ofBook: string[]
  lastOfBook: string
}

test.each<Beginning>([
  {
    kind: 'LINGKUNGAN',
    days: ['2025-01-20', '2025-02-20'],
    book: ['5/12/2024', '5/1/2025'],
    ended: ['2025-03', '2025-02'],
    ofBook: ['2025-01', '2024-12'],
    lastOfBook: 'Januari 2025',
  },
  {
    kind: 'IBADAH',
    days: ['2025-03-14', '2025-03-20'],
    book: ['5/3/2025', '12/3/2025'],
    ended: ['2025-W13', '2025-W12'],
    ofBook: ['2025-W11', '2025-W10'],
    lastOfBook: 'Pekan 11',
  },
])(
  'whoever closes late ($kind) finds every period since the first money that stands, and none bars the way',
  async ({ kind, days: [tried, earned], book, ended, ofBook, lastOfBook }) => {
    const { db, context } = await aGroup({ kind })
    const fundId = generalFundId(db)!
    const accountId = listBookCashAccounts(db)[0].id
    const listed = () => loadReportPeriods(context).periods.map(({ period }) => period)
    const earn = (requestKey: string) =>
      recordOtherIncome(context, { requestKey, amount: 50_000, fundId, kind: 'LAIN', method: 'CASH' })

    moveClock(tried)
    const lamp = { amount: 30_000, purpose: 'Lampu', fundId, accountId, noReceiptReason: 'hilang' }
    const expense = recordVivovExpense(context, lamp)
    const saleId = earn('try')
    // Read before the second income is recorded, so these are the items of the income to be
    // refunded and no others.
    const lines = queryAll<{ id: string }>(db, 'SELECT id FROM sale_items').map(({ id }) => ({
      saleItemId: id,
      qtyMilli: 1000,
      restock: false,
    }))
    moveClock(earned)
    earn('true')
    cancelVivovExpense(context, expense, 'coba saja')
    const refund = { saleId, lines, method: 'CASH', reason: 'coba saja', idempotencyKey: 'refund-1' } as const
    refundSaleFromFunds(context, refund)

    // 1 April lies in 2025-04 and in week 14, which have not ended, so the lists start with
    // 2025-03 and week 13.
    moveClock('2025-04-01')
    expect(listed()).toEqual(ended)
    const rows = book.map(day => `${day};Iuran;50000;`)
    const table = aTable('tanggal;keterangan;masuk;keluar', ...rows)
    importOldCashBook(context, table, accountId, { remainder: 100_000 })
    expect(listed()).toEqual([...ended, ...ofBook])

    const [latest, first] = ended
    const oldest = ofBook[1]
    // The oldest period is refused at first, yet the same call passes in the loop below once
    // `first` is published. That order matters; the newer period of the book is not published at
    // all.
    expect(loadClosingPage(context, oldest).shown?.doFirst).toContain(`Tutup buku ${lastOfBook}`)
    expect(() => publishClosing(context, oldest)).toThrow(`Tutup buku ${lastOfBook}`)
    for (const period of [first, oldest, latest]) publishClosing(context, period)
  },
)
