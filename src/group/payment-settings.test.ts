/*
 * Checks that payment settings stay usable whatever is stored, that each control changes only its
 * own part, and who may replace the QRIS picture. The first test reads straight from a database,
 * the others go through the group's calls as the app does.
 */
import { expect, test } from 'vitest'
import { getSetting, putSetting } from '../core/settings'
import { memoryDatabase } from '../testing/database'
import { aGroup, moveClock } from '../testing/group'
import { loadPaymentSettings } from './payment-settings'

const account = (number: string) => ({ bank: 'BCA', number, holder: '' })

test('what is stored reads as something a cashier can use', () => {
  const db = memoryDatabase()
  expect(loadPaymentSettings(db)).toEqual({
    enabledMethods: ['CASH', 'TRANSFER', 'QRIS_STATIC'],
    transferAccounts: [],
    qrisImagePath: null,
    requireVerification: true,
  })
  // The text entry is dropped, the number 77 becomes text, and the missing holder becomes empty.
  const damaged = { transferAccounts: ['x', { bank: 'BRI', number: 77 }], requireVerification: null }
  putSetting(db, 'payments', { enabledMethods: ['GIFT_CARD', 'QRIS_DYNAMIC'], ...damaged }, 'now')
  // Neither stored method is kept, yet CASH is there, so a cashier is never left without a way to
  // take money.
  expect(loadPaymentSettings(db)).toMatchObject({
    enabledMethods: ['CASH'],
    transferAccounts: [{ bank: 'BRI', number: '77', holder: '' }],
    requireVerification: true,
  })
})

test('each control changes its own part and nothing else', async () => {
  const { db, ask } = await aGroup()
  // A key that none of the controls sets must still be there at the end.
  putSetting(db, 'payments', { newer: 1 }, 'now')
  await ask('group', 'setPaymentMethod', 'EWALLET', true)
  await ask('group', 'setPaymentMethod', 'CARD', true)
  // Switching cash off has no effect: CASH is still in the list expected below.
  await ask('group', 'setPaymentMethod', 'CASH', false)
  await ask('group', 'savePayments', { requireVerification: false })
  // Ten accounts fill the list, each stored without its blanks, so the eleventh is refused.
  for (let n = 0; n < 10; n++) await ask('group', 'addTransferAccount', account(` ${n} `))
  await expect(ask('group', 'addTransferAccount', account('10'))).rejects.toThrow('Paling banyak 10 rekening')
  await ask('group', 'removeTransferAccount', account('3'))
  // Removing an account that is already gone does no harm and raises no error.
  await ask('group', 'removeTransferAccount', account('3'))
  // Bank and number are both blank here, and it is the bank that is complained of first.
  await expect(ask('group', 'addTransferAccount', { ...account(''), bank: ' ' })).rejects.toThrow('Nama bank')
  await expect(ask('group', 'addTransferAccount', account(' '))).rejects.toThrow('Nomor rekening wajib diisi')
  // The methods stand in a fixed order, not in that of switching on: CARD came after EWALLET but
  // is listed before it.
  expect(getSetting(db, 'payments')).toEqual({
    newer: 1,
    enabledMethods: ['CASH', 'TRANSFER', 'CARD', 'QRIS_STATIC', 'EWALLET'],
    requireVerification: false,
    transferAccounts: [0, 1, 2, 4, 5, 6, 7, 8, 9].map(n => account(`${n}`)),
  })
})

test('a new QRIS picture takes the place of the old one', async () => {
  const group = await aGroup()
  const save = (byte: number) => group.ask('group', 'saveQrisImage', new Uint8Array([byte]))
  await save(1)
  moveClock('2025-01-11')
  const { qrisImagePath } = await save(2)
  // Only the new file may remain, or replaced pictures would pile up.
  expect(group.files.list('qris_').map(({ path }) => path)).toEqual([qrisImagePath])
  expect(await group.ask('shell', 'photo', qrisImagePath!)).toEqual(new Uint8Array([2]))

  // A cashier may neither replace nor clear the picture, but still reads the settings.
  group.env.session = group.as('CASHIER').user
  await expect(save(3)).rejects.toThrow('tidak memiliki akses')
  await expect(group.ask('group', 'savePayments', { clearQrisImage: true })).rejects.toThrow('akses')
  const settings = { qrisImagePath, mayChange: false }
  expect(await group.ask('group', 'payments')).toMatchObject({ ...settings, hasQrisImage: true })
  // The stored path outlives the file, so hasQrisImage has to look for the file itself.
  group.files.delete(qrisImagePath!)
  expect(await group.ask('group', 'payments')).toMatchObject({ ...settings, hasQrisImage: false })
})
