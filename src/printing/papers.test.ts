/*
 * Checks the papers from the stored data to the finished text and printer bytes. The tests ask for
 * them by the same area and action names as the rest of the program, or call the encoder directly
 * where only the commands matter. Widths and spaces are compared exactly, so a change to the
 * layout, the rounding of columns or the order of commands shows up here. Each test builds its own
 * group or shop, but `buildSettings` is shared by all and must be put back after a change.
 */
import { encode as encodeQr } from 'uqr'
import { expect, onTestFinished, test } from 'vitest'
import { runBillSchedule } from '../billing/schedules/schedule-runs'
import { execute, insertRow } from '../core/database'
import { getSetting, putSetting } from '../core/settings'
import { refundSale } from '../sales/corrections/refund'
import { voidSale } from '../sales/corrections/void'
import { buildSettings } from '../shared/build-settings'
import { receiptLayout, receiptLine, receiptTitle } from '../shared/receipt-lines'
import { aBilledHouse } from '../testing/billed-house'
import { aGroup } from '../testing/group'
import { aShop } from '../testing/sales'
import { encodeForPrinter } from './encoder'
import { appendMadeWithCredit, setInviteFooter } from './invite-footer'

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex')

// Without stored printer settings the width falls back to 58 mm, which gives the 32 columns of the
// first text. The fees of 60.000 and 15.000 add up to the 75.000 paid, so nothing remains due.
test("a resident's kuitansi, on the narrow and on the wide paper", async () => {
  const { db, context, ask } = await aGroup()
  const fees = { keamanan: 60_000, sampah: 15_000 }
  aBilledHouse(context, { code: 'C-12', scheduleId: 's', startOn: '2025-01-10', fees })
  execute(db, "UPDATE customers SET name = 'Budi' WHERE id = 'payer-C-12'")
  const invoiceIds = await ask('bills', 'issueAll', runBillSchedule(context, 's', '2025-01-10'))
  const [{ paymentId }] = await ask('bills', 'pay', { invoiceIds, amount: 75_000, method: 'CASH', key: 'k' })
  expect(await ask('bills', 'receiptPaper', paymentId)).toEqual({
    text: `       RT 05 Griya Melati
            KUITANSI
       KWT-20250110-0001
--------------------------------
Tanggal          10 Januari 2025
Diterima dari        C-12 · Budi
Tagihan  C12-2501 (Januari 2025)
--------------------------------
Vivov keamanan          Rp60.000
Vivov sampah            Rp15.000
Jumlah                  Rp75.000
Cara bayar                 Tunai
Sisa tagihan                 Rp0
Penerima                    Sari
--------------------------------
 Terima kasih. Simpan kuitansi
 ini sebagai bukti bayar vivov.
   Dibuat dengan Lumeka Vivov`,
  })

  // A width that is no number must be read as the default and then be replaced by the saved 80,
  // while `autoPrint`, which the printer settings don't know, has to survive the merge.
  putSetting(db, 'printer.mobile', { autoPrint: true, widthMm: 'wide' }, '')
  await ask('printing', 'saveSettings', { mac: 'chosen', widthMm: 80 })
  // There is something to print only now that `mac` is filled. No name was saved, so the message
  // says just "printer".
  const { print } = await ask('bills', 'receiptPaper', paymentId)
  expect(print?.message).toBe('Kuitansi tercetak di printer')
  // 80 mm means 48 columns: 6 letters, 34 spaces and 8 for the amount.
  expect(Buffer.from(print!.bytes).toString()).toContain(`Jumlah${' '.repeat(34)}Rp75.000\n`)
  expect(getSetting(db, 'printer.mobile')).toMatchObject({ autoPrint: true })
})

test('a list in place of the printer’s settings leaves nothing behind in them', async () => {
  const { db, ask } = await aGroup()
  // Spread into the new settings as it is, the list would leave its entry there under the key "0".
  putSetting(db, 'printer.mobile', ['old'], '')
  await ask('printing', 'saveSettings', { widthMm: 80 })
  expect(getSetting(db, 'printer.mobile')).toEqual({ widthMm: 80 })
})

test('no name is cut, and behind an emoji the amount keeps its column', () => {
  const { pair, row } = receiptLayout(16)
  // Label and name together are wider than 16 columns, so the name wraps between its words: both
  // lines are 14 wide.
  expect(pair('Dari', 'Raden Ayu Kusumawardhani').map(({ text }) => text)).toEqual([
    'Dari Raden Ayu',
    'Kusumawardhani',
  ])
  // The emoji takes two code units and the accent is a character of its own, yet they must count
  // as one column and none. "Bunga ? Rene 500" then fills exactly 16 columns, as the printer
  // receives one byte for each.
  const printed = Buffer.from(encodeForPrinter([row('Bunga 🌹 Rene\u0301', 500)], 16, 'IMAGE')).toString()
  expect(printed).toContain('Bunga ? Rene 500\n')
})

test('lines become the commands that printers understand', () => {
  const lines = [receiptTitle('KUITANSI'), ...receiptLayout(32).pair('Diterima dari', 'C-12 · Budi')]
  // Reset, then centre, bold and double size for the title, and all three switched off again for
  // the next line. That one has 13 letters, 8 spaces and 11 letters, 32 in all, with the middle
  // dot turned into a hyphen. The last three bytes feed the paper.
  expect(hex(encodeForPrinter(lines, 32, 'IMAGE'))).toBe(
    '1b401b61011b45011d21114b554954414e53490a1b61001b45001d21004469746572696d6120646172692020202020202020432d3132202d20427564690a1b6404',
  )
  // Twice as wide, the 8 letters would need 16 columns, one more than there are, so only the
  // height doubles.
  expect(hex(encodeForPrinter([receiptTitle('KUITANSI')], 15, 'IMAGE'))).toContain('1d2101')
  // The two bytes after 1d286b give the length of what follows them: 5 for the store command,
  // which is 31, 50, 30 and the two letters.
  expect(hex(encodeForPrinter([receiptLine('AB', { qr: true })], 32, 'NATIVE'))).toContain(
    '1d286b040031413200' +
      '1d286b0300314306' +
      '1d286b0300314531' +
      '1d286b05003150304142' +
      '1d286b0300315130',
  )
})

test("a sale's receipt shows how it was paid, and that it was voided", async () => {
  const { db, context, ask, receive } = await aShop()
  const sale = receive({
    lines: [{ unitPriceOverride: 50_000 }],
    payments: [
      { method: 'TRANSFER', amount: 30_000 },
      { method: 'CASH', amount: 50_000 },
    ],
  })
  const { text } = await ask('printing', 'saleReceipt', sale.id)
  // 80.000 was handed over for 50.000, hence 30.000 in change.
  expect(text).toMatch(
    /\n {2}1 x 50.000 +50.000\n-+\nTotal +50.000\nTransfer +30.000\nTunai +50.000\nKembali +30.000\n/,
  )
  expect(text).not.toContain('DIBATALKAN')
  voidSale(context, { saleId: sale.id, reason: 'salah catat' })
  expect((await ask('printing', 'saleReceipt', sale.id)).text).toMatch(/DIBATALKAN \*\*\*\n +\*\*\* SALINAN/)
  // Amounts are stored in thousandths: 24000 at 12000 for a "dus" print as 2 dus, and at 50.000
  // each the line comes to 100.000.
  execute(db, "UPDATE sale_items SET qty_milli = 24000, uom_code = 'dus', uom_factor_milli = 12000")
  expect((await ask('printing', 'saleReceipt', sale.id)).text).toMatch(/\n {2}2 dus x 50.000 +100.000\n/)
  await expect(ask('printing', 'saleReceipt', 'none')).rejects.toThrow('Transaksi tidak ditemukan')
})

test.each([
  ['CASH', 'Dikembalikan (Tunai)      30.000'],
  ['STORE_CREDIT', `Dikembalikan (Saldo pelanggan)\n${'30.000'.padStart(32)}`],
] as const)(
  'a refund note tells what came off the debt and what was paid out (%s)',
  async (method, paidBack) => {
    const { db, context, ask, receive, customer, rows } = await aShop()
    const payments = [{ method: 'CASH', amount: 50_000 } as const]
    const sale = receive({ lines: [{ unitPriceOverride: 50_000 }], payments, customerId: customer() })
    const { id: sale_id, at, created_at, updated_at } = sale
    // The sale was paid in full, so the debt is put in by hand. Of the 50.000 refunded, 20.000
    // then comes off it and 30.000 is left to pay out.
    const debt = { id: 'debt', number: 'P-1', customer_id: sale.customer_id!, amount: 20_000 }
    insertRow(db, 'receivables', { ...debt, sale_id, at, created_at, updated_at })
    const lines = [{ saleItemId: rows('sale_items')[0].id, qtyMilli: 1000, restock: false }]
    refundSale(context, {
      idempotencyKey: 'refund-00000001',
      saleId: sale.id,
      lines,
      method,
      reason: 'sobek',
    })
    // If the expected line is absent, `below` is undefined and the last check fails.
    const [above, below] = (await ask('printing', 'refundNote', rows('refunds')[0].id, false)).text.split(
      paidBack,
    )
    expect(above).toMatch(/\nIuran\n {2}1 +50.000\n-+\nTotal retur +50.000\nMemotong piutang +20.000\n$/)
    expect(below).toBe('\nAlasan: sobek')
  },
)

test('receipts invite only when the group wants it and the build names an address', async () => {
  const { context, ask, receive, as } = await aShop()
  const sale = receive({ lines: [{ unitPriceOverride: 1000 }], payments: [{ method: 'CASH', amount: 1000 }] })
  // With a printer chosen, the comparisons with `plain` cover the printed bytes as well as the
  // text.
  await ask('printing', 'saveSettings', { mac: 'chosen' })
  const receipt = () => ask('printing', 'saleReceipt', sale.id)
  const plain = await receipt()
  expect(() => setInviteFooter(as('CASHIER'), true)).toThrow('tidak memiliki akses')
  setInviteFooter(context, true)
  // The switch alone changes nothing as long as the build has no address.
  expect(await receipt()).toEqual(plain)
  expect((await ask('printing', 'invite')).note).toContain('belum punya alamat web')

  const address = 'https://warga.example'
  Object.assign(buildSettings, { inviteAddress: address })
  // Registered at once, so that a failing check below can't leave the address to later tests.
  onTestFinished(() => void Object.assign(buildSettings, { inviteAddress: '' }))
  const { text, print } = await receipt()
  expect(text.endsWith(`Lumeka Vivov:\n${address}`)).toBe(true)
  expect(printedModules(print!.bytes)).toEqual(encodeQr(address, { ecc: 'M', border: 4 }).data)
  expect(appendMadeWithCredit(context, 'Dibuat')).toBe(`Dibuat  ·  ${address}`)
  setInviteFooter(context, false)
  expect(await receipt()).toEqual(plain)
})

/** Reads the picture as a printer does, and looks into the middle of each square of 6 dots. */
function printedModules(bytes: Uint8Array): boolean[][] {
  const all = Buffer.from(bytes)
  // Behind the four command bytes come the width in bytes and the height in dots, two bytes each,
  // low byte first; the picture starts after these.
  const start = all.indexOf(Buffer.from('1d763000', 'hex')) + 4
  const [bytesPerRow, rows] = [all.readUInt16LE(start), all.readUInt16LE(start + 2)]
  const isBlack = (x: number, y: number) =>
    ((all[start + 4 + y * bytesPerRow + (x >> 3)] >> (7 - (x % 8))) & 1) === 1
  // The picture is square, so the same middles (3, 9, 15 and so on) serve for rows and columns.
  const middles = Array.from({ length: rows / 6 }, (_, module) => module * 6 + 3)
  return middles.map(y => middles.map(x => isBlack(x, y)))
}
