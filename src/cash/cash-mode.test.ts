/*
 * Drives the change between the two cash modes through its refusals, its audit rows and the
 * wording that names open shifts. The first test is one story in order: each step relies on the
 * shifts and the clock left by the step before.
 */
import { expect, test } from 'vitest'
import { execute, queryAll } from '../core/database'
import { aGroup, moveClock } from '../testing/group'
import { openDuesAutoShift } from './auto-shifts'
import { cashModeOf, changeCashMode } from './cash-mode'
import { openShift } from './shifts'

test('a group changes between automatic shifts and shifts by hand once all are counted', async () => {
  const { db, context, as } = await aGroup()
  const audited = () =>
    queryAll(
      db,
      "SELECT action, after_json FROM audit_logs WHERE action IN ('CASH_MODE_CHANGE', 'VIVOV_BILLING_SETTINGS') ORDER BY rowid",
    )
  // The group already works without shifts, so the call returns before anything is written.
  changeCashMode(context, 'NO_SHIFT')
  expect(audited()).toEqual([])
  // This shift carries the automatic note, so the refusal below doesn't name it although nobody
  // has closed it.
  openDuesAutoShift(context)
  changeCashMode(context, 'SHIFT')
  expect(cashModeOf(db)).toBe('SHIFT')
  expect(audited()).toEqual([
    { action: 'VIVOV_BILLING_SETTINGS', after_json: '{"greeting":null,"steps":null,"collectorQris":null}' },
    { action: 'CASH_MODE_CHANGE', after_json: '{"mode":"SHIFT","reason":"manual"}' },
  ])

  moveClock('2025-01-10T08:30')
  openShift(as('CASHIER', 'Budi'), 100_000)
  // Budi's shift is now a day old and is told with its date; those opened from here on show only
  // the time.
  moveClock('2025-01-11T07:05')
  openShift(as('SUPERVISOR', 'Hendra'), 0)
  openShift(as('CASHIER', 'Rina'), 0)
  expect(() => changeCashMode(context, 'NO_SHIFT')).toThrow(
    'Belum bisa ganti ke Tanpa shift. Masih ada shift terbuka: Budi sejak 10 Jan 08.30, uang seharusnya Rp100.000; Hendra sejak 07.05, uang seharusnya Rp0; Rina sejak 07.05, uang seharusnya Rp0. Minta Budi, Hendra dan Rina menutup shift, atau tutup di sini sambil menghitung uangnya.',
  )
  // Only shifts without a note are closed, which leaves out the automatic one.
  execute(db, "UPDATE shifts SET status = 'CLOSED' WHERE note IS NULL")
  changeCashMode(context, 'NO_SHIFT')
  expect(cashModeOf(db)).toBe('NO_SHIFT')
})

test('only the owner changes it', async () => {
  const { as, context } = await aGroup()
  expect(() => changeCashMode(as('MANAGER'), 'NO_SHIFT')).toThrow('Hanya Pemilik yang bisa mengganti')
  expect(() => changeCashMode(context, 'OTHER' as never)).toThrow('Cara mencatat uang tidak dikenal')
})
