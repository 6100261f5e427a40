/*
 * Saves box counts in a test group and checks the cash book, the balances and the refusals. The
 * first test follows one box from its count through two corrections and then tries to undo its
 * money in other ways; its steps build on each other, so their order matters. The second changes
 * one thing at a time in a valid form and expects the text of the refusal.
 */
import { expect, test } from 'vitest'
import { queryOne } from '../../../core/database'
import type { Row } from '../../../core/schema/rows'
import { refundSale } from '../../../sales/corrections/refund'
import { voidSale } from '../../../sales/corrections/void'
import { aGroup } from '../../../testing/group'
import { computeVivovBalances } from '../../ledger/balances'
import { listCashBookEntries } from '../../ledger/cash-book'
import { cancelVivovExpense } from '../expenses'
import { type BoxCountInput, correctBoxCount, saveBoxCount } from './box-counts'

const pair = { counter: 'Pak Budi', witness: 'Bu Sri' }
/**
 * One note of each: 100,000 + 50,000 = 150,000, the sum that the later amounts are set against.
 */
const friday = { requestKey: 'form', box: 'JUMAT', sheets: { 100000: 1, 50000: 1 }, ...pair }

test('a box is counted once, and put right by corrections alone', async () => {
  const { db, ask, as, context: owner } = await aGroup({ kind: 'IBADAH' })
  const treasurer = as('CASHIER')
  const id = saveBoxCount(treasurer, friday)
  // The second save must answer the same id and write nothing, so the connection's total of
  // changes has to stay as it was.
  const changes = db.connection.totalChanges()
  expect(saveBoxCount(treasurer, friday)).toBe(id)
  expect(db.connection.totalChanges()).toBe(changes)
  expect(listCashBookEntries(db)).toMatchObject([{ kind: 'IN', title: 'Infaq Jumat', amount: 150_000 }])

  const correct = (amount: number | null, of = id, reason = 'salah hitung') =>
    correctBoxCount(treasurer, of, { amount, reason, ...pair })
  expect(() => correct(null)).toThrow('Tulis jumlah yang benar')
  expect(() => correct(1, id, ' a ')).toThrow('Tulis alasan koreksi')
  const correction = correct(140_000)
  // The box now stands at 140,000, so the same amount again leaves a difference of 0.
  expect(() => correct(140_000)).toThrow('Jumlahnya sama dengan yang tercatat')
  expect(() => correct(1, correction)).toThrow('Hitungan kotak amal tidak ditemukan')
  expect((await ask('boxes', 'list')).counts.find(count => count.id === id)?.correctedIdr).toBe(140_000)
  // Set against the corrected 140,000, this books +20,000: 150,000 - 10,000 + 20,000 = 160,000 on
  // the account, in the fund and in total.
  correct(160_000)
  const { accounts, funds, total } = computeVivovBalances(db)
  expect([accounts[0].balance, funds[0].balance, total]).toEqual([160_000, 160_000, 160_000])

  const expense = queryOne<Row<'expenses'>>(db, 'SELECT * FROM expenses')!
  const { id: saleItemId, sale_id: saleId } = queryOne<Row<'sale_items'>>(db, 'SELECT * FROM sale_items')!
  const lines = [{ saleItemId, qtyMilli: 1000, restock: false }]
  const reason = 'salah catat'
  // Each of these would take back money and leave the count standing, so that the two no longer
  // agree.
  for (const undo of [
    () => cancelVivovExpense(owner, expense.id, reason),
    () => voidSale(owner, { saleId, reason }),
    () => refundSale(owner, { idempotencyKey: 'refund-box', saleId, lines, method: 'TRANSFER', reason }),
  ])
    expect(undo).toThrow('pakai Koreksi')
})

// Names are compared without title or case: "budi" is the same person as "Pak Budi", and "Bapak"
// alone names nobody. The typed 140,000 fails beside sheets worth 150,000.
test.each<[Partial<BoxCountInput>, string]>([
  [{ witness: 'budi' }, 'Penghitung dan saksi harus dua orang yang berbeda'],
  [{ counter: 'Bapak' }, 'Penghitung dan saksi harus dua orang yang berbeda'],
  [{ witness: 'Pak' }, 'Tulis nama saksi'],
  [{ counter: ' ' }, 'Tulis nama penghitung'],
  [{ countedOn: '2024-02-31' }, 'Tanggal hitung tidak valid'],
  [{ countedOn: '2025-01-11' }, 'Tanggal hitung tidak valid'],
  [{ sheets: {} }, 'Isi jumlah uang atau hitung per pecahan'],
  [{ typedTotal: 140_000 }, 'Jumlah pecahan Rp150.000 tidak sama dengan jumlah yang diketik'],
  [{ sheets: { 100: 100_001 } }, 'Jumlah lembar tidak masuk akal'],
  [{ sheets: { 300: 1 } }, 'Pecahan tidak dikenal'],
  [{ box: 'LAIN' }, 'Pilih kotak'],
  [{ fundId: 'gone' }, 'Pilih pos dana'],
])('a count with %o is refused', async (change, message) => {
  const { context } = await aGroup({ kind: 'IBADAH' })
  expect(() => saveBoxCount(context, { ...friday, ...change })).toThrow(message)
})
