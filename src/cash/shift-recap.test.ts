/*
 * Runs one shift through opening, a sale, a cash withdrawal and the close, and reads its printed
 * report twice: while the shift is open and after the count. The sale is written straight into the
 * tables, so its figures reach the report through the summary's queries alone.
 */
import { expect, test } from 'vitest'
import { insertRow, updateRows } from '../core/database'
import { aGroup, moveClock } from '../testing/group'
import { recordCashMovement } from './shift-cash'
import { closeOwnShift } from './shift-close'
import { shiftRecapPaper } from './shift-recap'
import { openShift } from './shifts'

test('the report of a shift can be read on paper, with what was missing and what still has to be checked', async () => {
  const { db, context } = await aGroup()
  moveClock('2025-03-05T08:05')
  const { id } = openShift(context, 100_000)
  const at = '2025-03-05T02:00:00.000Z'
  const stamps = { at, created_at: at, updated_at: at }
  // The payments below add up to 80,000 for a sale of 75,000, and the 5,000 change comes off the
  // cash part: 50,000 - 5,000 = 45,000.
  const sale = { id: 's', number: 's', shift_id: id, grand_total: 75_000, change_amount: 5_000, ...stamps }
  insertRow(db, 'sales', { ...sale, status: 'COMPLETED' })
  const payment = { sale_id: 's', at, created_at: at }
  insertRow(db, 'payments', { ...payment, id: 'p1', method: 'CASH', amount: 50_000 })
  insertRow(db, 'payments', {
    ...payment,
    id: 'p2',
    method: 'TRANSFER',
    amount: 30_000,
    verification_status: 'PENDING',
  })
  // The sale's rows alone put nothing on the drawer's account.
  updateRows(db, 'cash_accounts', { opening_balance: 45_000 }, "type = 'CASH_DRAWER'", [])
  // Longer than its line has room for, so the paper below cuts it to "listrik pos ronda bul" to
  // keep the amount within 32 columns.
  recordCashMovement(context, { type: 'OUT', amount: 20_000, reason: 'listrik pos ronda bulan Maret' })

  const running = shiftRecapPaper(context, id).text
  // No expected_cash is stored yet, so the figure is worked out live: 100,000 + 45,000 - 20,000 =
  // 125,000.
  expect(running).toMatch(/Tutup +masih buka\n/)
  expect(running).toMatch(/Seharusnya +125.000\n/)
  expect(running).not.toContain('Dihitung')

  moveClock('2025-03-05T21:30')
  // 120,000 + 5,000 - 125,000 leaves nothing to explain, so the close adds no cash movement and
  // "Kas masuk" stays 0.
  closeOwnShift(context, 120_000, 'kembalian untuk rumah C-12 kurang dihitung', 'REAL')
  expect(shiftRecapPaper(context, id).text).toBe(`       RT 05 Griya Melati
          REKAP SHIFT
--------------------------------
No             SFT-20250305-0001
Kasir                       Sari
Buka            05/03/2025 08:05
Tutup           05/03/2025 21:30
--------------------------------
Jumlah transaksi               1
Total penjualan           75.000
Void (0)                       0
Refund (0)                     0
--------------------------------
Per metode bayar
  Tunai                   45.000
  Transfer                30.000
Belum terverifikasi
  Perlu cek (1)           30.000
--------------------------------
Kas laci
  Modal awal             100.000
  Penjualan tunai         45.000
  Kas masuk                    0
  Kas keluar             -20.000
  Refund tunai                -0
Seharusnya               125.000
Dihitung                 120.000
Selisih (kurang)          -5.000
--------------------------------
Kas masuk/keluar
  - listrik pos ronda bul 20.000
Catatan: kembalian untuk rumah
C-12 kurang dihitung

Kasir                 Supervisor


(________)            (________)`)
  expect(() => shiftRecapPaper(context, 'other')).toThrow('Shift tidak ditemukan')
})
