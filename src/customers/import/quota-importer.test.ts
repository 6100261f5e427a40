/*
 * Runs the quota importer against a shop held in a test database. The first test follows one grant
 * through creating, repeating, correcting and use; the second checks the exact messages of faulty
 * rows.
 */
import { expect, test } from 'vitest'
import { applyImport, planImport } from '../../documents/imports/run'
import { aTable } from '../../testing/files'
import { aShopOfAllTrades } from '../../testing/other-editions'
import { quotaImporter } from './quota-importer'

const file = (...rows: string[]) => aTable('telepon;paket;sisa_kuota;berlaku_sampai', ...rows)

async function aLaundry() {
  const shop = await aShopOfAllTrades()
  shop.customer({ phone: '081234567890' })
  // One package by weight and one by the piece, because pieces allow no fractions.
  shop.add(
    'laundry_packages',
    { id: 'kg', name: 'Langganan 30 kg' },
    { id: 'pcs', name: 'Satuan', unit: 'pcs' },
  )
  return shop
}

test('a quota is granted once, and corrected until somebody uses it', async () => {
  const { context, add, rows } = await aLaundry()
  const row = (quantity: string) => file(`081234567890;Paket Langganan 30 kg;${quantity};31/12/2026`)
  // Plans and applies the same row, then lists the quantities of all entries. A second grant made
  // by mistake would show up as an extra number at the end.
  const importing = (quantity: string) => {
    const [{ action, warnings }] = planImport(context, quotaImporter, row(quantity)).rows
    applyImport(context, quotaImporter, row(quantity))
    return [action, ...warnings, ...rows('laundry_quota_txns').map(grant => grant.qty_milli)]
  }
  expect(['12,5', '12,5', '10'].map(importing)).toEqual([
    ['create', 'Saldo awal impor: 12,5 kg Langganan 30 kg', 12_500],
    ['unchanged', 12_500],
    ['update', 'Saldo awal impor diubah: 12,5 → 10 kg', 10_000],
  ])
  const [grant] = rows('laundry_quota_txns')
  // The last day counts in full in Jakarta, seven hours ahead of UTC.
  expect(grant.expires_at).toBe('2026-12-31T16:59:59.999Z')
  // One use that points to the grant is enough to block the next correction.
  add('laundry_quota_txns', { id: 'use', kind: 'USE', grant_id: grant.id, qty_milli: -1000 })
  expect(planImport(context, quotaImporter, row('9')).rows[0].errors).toEqual([
    expect.stringContaining('sudah terpakai'),
  ])
})

test('a row says what is wrong with it', async () => {
  const { context } = await aLaundry()
  // Each key is a row, each value its errors in order. The header is row 1, so the first case is
  // row 2, which the second one repeats with another spelling of number and package. The date
  // 9/1/2025 is read day first.
  const cases = {
    '081234567890;Satuan;3;': [],
    '+6281234567890;paket satuan;4;': ['pelanggan & paket yang sama dengan baris 2'],
    '081234567890;Satuan;12,5;': ['sisa kuota harus bilangan bulat: "12,5"'],
    '081234567890;Langganan 30 kg;0,05;9/1/2025': [
      'sisa kuota minimal 0,1',
      'masa berlaku sudah lewat (2025-01-09)',
    ],
    '081299999999;Kilat;0;': [
      'pelanggan dengan nomor +6281299999999 belum ada. Impor pelanggan dulu',
      'paket "Kilat" belum ada — buat dulu di menu Paket',
      'sisa kuota 0 tidak perlu diimpor',
    ],
    ';;;1/1/2026': ['paket wajib diisi', 'telepon wajib diisi', 'sisa kuota wajib diisi'],
  }
  const { rows } = planImport(context, quotaImporter, file(...Object.keys(cases)))
  expect(rows.map(({ errors }) => errors)).toEqual(Object.values(cases))
})
