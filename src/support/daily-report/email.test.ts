/*
 * Fills a shop's day with sales, a void, a refund, a gift card and an expense, then moves the
 * clock through the next day and calls the sender at each stop. The codes tell whether it refused,
 * failed or sent, and the mails that reached the test server are read at the end. The steps build
 * on each other, because the saved settings carry over from one call to the next.
 */
import { expect, test } from 'vitest'
import { recordExpense } from '../../cash/expenses'
import { execute } from '../../core/database'
import { refundSale } from '../../sales/corrections/refund'
import { voidSale } from '../../sales/corrections/void'
import { connect } from '../../testing/connected'
import { moveClock } from '../../testing/group'
import { aShop } from '../../testing/sales'
import { loadDailyEmailSettings, sendDailyReportEmail, updateDailyEmailSettings } from './email'

test("yesterday's report goes out once, from six in the morning, and again after a failure", async () => {
  const shop = await aShop()
  const { env, db, context, thing, rows } = shop
  const server = connect(shop)
  const sell = (price: number, method: 'CASH' | 'TRANSFER', amount = price, variantId?: string) =>
    shop.receive({
      lines: [{ unitPriceOverride: price, ...(variantId && { variantId }) }],
      payments: [{ method, amount }],
    })
  // Pays 100.000 for 85.000; the 15.000 of change must not count as cash sales.
  const first = sell(85_000, 'CASH', 100_000)
  sell(90_000, 'TRANSFER')
  voidSale(context, { saleId: sell(7000, 'CASH').id, reason: 'salah catat' })
  sell(50_000, 'TRANSFER', 50_000, thing(0, { name: 'Kartu hadiah' }, { sku: 'SYS-GIFTCARD' }))
  // 200 thousandths are a fifth of a piece: 85.000 × 0,2 = 17.000 is refunded, and of the two
  // pieces sold 1,8 remain in the list of best sellers.
  const lines = [{ saleItemId: rows('sale_items')[0].id, qtyMilli: 200, restock: false }]
  refundSale(context, {
    idempotencyKey: 'refund-00000001',
    saleId: first.id,
    lines,
    method: 'CASH',
    reason: 'lebih',
  })
  recordExpense(context, { amount: 4000, category: 'Sapu' })
  execute(db, "UPDATE payments SET verification_status = iif(amount = 90000, 'PENDING', NULL)")
  const codeAt = async (time: string) => {
    moveClock(time)
    return (await sendDailyReportEmail(env)).code
  }

  expect(await codeAt('2025-01-11')).toBe('OFF')
  updateDailyEmailSettings(db, { enabled: true, to: 'sari@surat.id' })
  expect(await codeAt('2025-01-11T05:59')).toBe('TOO_EARLY')
  server.off = true
  expect(await codeAt('2025-01-11T06:00')).toBe('FAILED')
  expect(loadDailyEmailSettings(db).lastError).toContain('tidak bisa dihubungi')
  server.off = false
  // A success carries no code. The failure at six left lastSentFor alone, so seven o'clock tries
  // again, and eleven at night finds the day done.
  expect([await codeAt('2025-01-11T07:00'), await codeAt('2025-01-11T23:00')]).toEqual([
    undefined,
    'ALREADY_SENT',
  ])
  await codeAt('2025-01-12')

  const [busy, quiet] = server.services.emails
  // Turnover is 85.000 + 90.000 = 175.000 in two sales, without the gift card. Its 50.000 does
  // count among the payments: 90.000 + 50.000 = 140.000 by transfer.
  expect(busy.subject).toBe('Laporan Jumat, 10 Januari 2025 — RT 05 Griya Melati')
  expect(busy.message).toContain(`
Omzet (penjualan neto): Rp175.000
Jumlah transaksi: 2
Refund: 1× · Rp17.000
Dibatalkan (void): 1× · Rp7.000

Pembayaran
- Transfer: Rp140.000 (2×)
- Tunai: Rp85.000 (1×)
Perlu dicek (transfer/QRIS belum diverifikasi): Rp90.000

Kas & pengeluaran
- Penjualan tunai: Rp85.000
- Pengeluaran: Rp4.000 (1 catatan)
- Selisih kas saat tutup shift: tidak ada
PERHATIAN: 1 shift belum ditutup.

Terlaris
- Iuran: 1,8

Rincian`)
  expect(quiet.message).toContain('\n\nTidak ada transaksi, order, atau pengeluaran pada hari ini.\n\n')
})
