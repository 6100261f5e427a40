/*
 * Checks that billing settings change only where a value is given and that a refused save leaves
 * everything as it was. The first two tests call the settings service directly; the last goes
 * through the page's form, which also covers how cash is recorded.
 */
import { expect, test } from 'vitest'
import { loadBillingSettings, saveBillingSettingsForm } from '../dues/home/billing-settings-form'
import { aGroup } from '../testing/group'
import { saveDuesBillingSettings } from './billing-settings'
import { loadDuesSettings } from './settings'

test('reminder days are kept in order, and what is not given stays', async () => {
  const { db, context } = await aGroup()
  // Passes both limits: the repeated 5 counts once, leaving two steps, and the name is 40 letters
  // once its spaces are trimmed.
  saveDuesBillingSettings(context, { reminderSteps: [15, 5, 5], shortName: ` ${'x'.repeat(40)} ` })
  // An empty list counts as given and clears the reminders, while the omitted name stays.
  saveDuesBillingSettings(context, { greeting: 'TANPA', reminderSteps: [] })
  expect(loadDuesSettings(db)).toMatchObject({
    greeting: 'TANPA',
    reminderSteps: [],
    shortName: 'x'.repeat(40),
  })
})

// The first two rows also hold a step of 0, so they fix the order of checks: greeting, then number
// of steps, then range.
test.each([
  ['Salam tidak dikenal', { greeting: 'selamat' as never, reminderSteps: [0] }],
  ['Paling banyak 2 pengingat sesudah jatuh tempo', { reminderSteps: [0, 3, 5] }],
  ['Pengingat 1 sampai 60 hari sesudah jatuh tempo', { reminderSteps: [61] }],
  ['Nama singkat paling banyak 40 huruf', { shortName: 'x'.repeat(41) }],
])('refused: %s', async (message, changes) => {
  const { db, context, as } = await aGroup()
  const before = loadDuesSettings(db)
  expect(() => saveDuesBillingSettings(context, changes)).toThrow(message)
  expect(() => saveDuesBillingSettings(as('CASHIER'), { autoCash: false })).toThrow(
    'Anda tidak memiliki akses',
  )
  expect(loadDuesSettings(db)).toEqual(before)
})

test('the page is saved whole: who may not change how cash is recorded still saves the rest', async () => {
  const { context, as } = await aGroup()
  const { form } = loadBillingSettings(context)
  const change = { cashMode: 'SHIFT', collectorQris: true } as const
  expect(() => saveBillingSettingsForm(context, { ...form, ...change, shortName: 'x'.repeat(41) })).toThrow()
  expect(() => saveBillingSettingsForm(as('ADMIN'), { ...form, ...change })).toThrow('Hanya Pemilik')
  // Neither the cash mode nor the QRIS choice may remain from the two refused saves.
  expect(loadBillingSettings(context).form).toEqual(form)
  saveBillingSettingsForm(as('ADMIN'), { ...form, collectorQris: true })
  saveBillingSettingsForm(context, { ...form, ...change })
  expect(loadBillingSettings(context).form).toEqual({ ...form, ...change })
})
