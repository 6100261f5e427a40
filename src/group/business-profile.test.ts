/*
 * Saves the business profile in two partial steps, then tries values that must be refused and a
 * user without access. Requests go through `group.ask`, so the session's user decides what is
 * allowed.
 */
import { expect, test } from 'vitest'
import { aGroup } from '../testing/group'

test('the profile keeps what is not given, and only who may changes it', async () => {
  const group = await aGroup()
  // The blank tax label is expected back as PPN, whereas the empty receipt footer below stays
  // empty.
  await group.ask('group', 'saveProfile', {
    address: 'Jl. Melati',
    taxLabel: ' ',
    maxCashierDiscountBps: 1250,
  })
  await group.ask('group', 'saveProfile', { phone: ' 0812 ', receiptFooter: '' })
  const saved = { address: 'Jl. Melati', phone: '0812', receipt_footer: '', tax_label: 'PPN' }
  expect(await group.ask('group', 'profile')).toMatchObject({ ...saved, max_cashier_discount_bps: 1250 })
  for (const [changes, message] of [
    [{ name: ' ' }, 'Nama usaha wajib diisi'],
    [{ taxRateBps: 10_001 }, 'Tarif pajak tidak valid'],
    [{ roundingUnit: -1 }, 'Pembulatan tidak valid'],
    [{ receiptWidth: 59 }, 'Lebar struk 58 atau 80 mm'],
    [{ maxCashierDiscountBps: 10_001 }, 'Batas diskon kasir tidak valid'],
  ] as const)
    await expect(group.ask('group', 'saveProfile', changes)).rejects.toThrow(message)
  // Swapping the session's user makes the next request come from a cashier.
  group.env.session = group.as('CASHIER').user
  await expect(group.ask('group', 'saveProfile', { phone: '1' })).rejects.toThrow('tidak memiliki akses')
})
