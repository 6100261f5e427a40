/*
 * Checks the proof photo of a payment from attaching to deletion, on a sale paid half by transfer
 * and half in cash. The tests look at rows and files together, because a replaced proof must leave
 * its row behind but not its file.
 */
import { expect, test } from 'vitest'
import { moveClock } from '../../testing/group'
import { aShop } from '../../testing/sales'
import { voidSale } from '../corrections/void'
import { attachSalePaymentProof, deletePaymentProof } from './sale-proofs'

async function aSalePaidInTwoWays() {
  const shop = await aShop()
  const payments = (['TRANSFER', 'CASH'] as const).map(method => ({ method, amount: 500 }))
  const saleId = shop.receive({ lines: [{ unitPriceOverride: 1000 }], payments }).id
  const [transfer, cash] = shop.rows('payments')
  const proof = { saleId, paymentId: transfer.id, photo: new Uint8Array([1, 2]), source: 'CAMERA' as const }
  return { ...shop, saleId, proof, cashId: cash.id }
}

test('a payment has one proof and one file, for ninety days', async () => {
  const { context, files, rows, ask, saleId, proof } = await aSalePaidInTwoWays()
  // Seven hours ahead of UTC this is already 1 February, and ninety days later is 2 May. Counted
  // from 31 January it would be 1 May.
  moveClock('2026-01-31T23:30:00Z')
  const first = attachSalePaymentProof(context, proof)
  const second = attachSalePaymentProof(context, proof)
  expect(await ask('sales', 'detail', saleId)).toMatchObject({
    payments: [{ proof: { id: second, storage: 'Hanya di HP ini', keptUntil: '2 Mei 2026' } }],
  })
  // The replaced proof stays as a deleted row, and its deletion raises the version to 2.
  expect(rows('payment_proofs').map(row => [row.deleted_at === null, row.version])).toEqual([
    [false, 2],
    [true, 1],
  ])
  expect(files.list('photos/').map(({ path }) => path)).toEqual([`photos/${second}.jpg`])
  const { note, after_json } = rows('audit_logs').at(-1)!
  expect([note, JSON.parse(after_json!).replaced]).toEqual(['Foto bukti bayar diganti', first])

  deletePaymentProof(context, second)
  expect(files.list('photos/')).toEqual([])
  expect(() => deletePaymentProof(context, second)).toThrow('Foto bukti tidak ditemukan')
})

test('cash, a sale of somebody else, an empty photo and a voided sale take no proof', async () => {
  const { context, as, files, saleId, proof, cashId } = await aSalePaidInTwoWays()
  expect(() => attachSalePaymentProof(context, { ...proof, paymentId: cashId })).toThrow(
    'hanya untuk pembayaran transfer',
  )
  expect(() => attachSalePaymentProof(as('CASHIER'), proof)).toThrow('tidak memiliki akses')
  expect(() => attachSalePaymentProof(context, { ...proof, photo: new Uint8Array() })).toThrow('Foto kosong')
  // None of the refusals above may leave a file behind.
  expect(files.list('photos/')).toEqual([])
  // A proof has to exist here, so that the cashier is refused for lack of access and not for a
  // missing photo.
  const id = attachSalePaymentProof(context, proof)
  expect(() => deletePaymentProof(as('CASHIER'), id)).toThrow('tidak memiliki akses')
  voidSale(context, { saleId, reason: 'Salah' })
  expect(() => attachSalePaymentProof(context, proof)).toThrow('Transaksi ini sudah dibatalkan')
})
