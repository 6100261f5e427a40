/*
 * Follows an officer changing their own PIN: refused attempts must leave the stored hash alone,
 * and an accepted one must replace the old PIN and be logged once.
 */
import { expect, test } from 'vitest'
import { queryOne } from '../core/database'
import { aGroup, PIN } from '../testing/group'

test('an officer changes their own PIN by knowing the old one', async () => {
  const { ask, db, context } = await aGroup()
  // The repetition defaults to the new PIN, so a case spells it out just where it matters.
  const change = (current: string, next: string, repeated = next) =>
    ask('access', 'changeOwnPin', { current, next, repeated })
  const hash = () =>
    queryOne<{ pin_hash: string }>(db, 'SELECT pin_hash FROM users WHERE id = ?', [context.user.id])!.pin_hash
  const before = hash()
  await expect(change(PIN, '123')).rejects.toThrow('PIN harus 4–8 digit angka')
  await expect(change(PIN, '56789', '56788')).rejects.toThrow('Ulangi PIN tidak sama')
  await expect(change('0000', '56789')).rejects.toThrow('Username atau PIN salah')
  // Covers the three refusals above: too short, repeated differently, and wrong old PIN.
  expect(hash()).toBe(before)

  // Spaces around the new PIN are dropped before comparing and hashing, so `56789` works below.
  await change(PIN, ' 56789 ', '56789')
  // A wrong PIN is answered with false here, not with an error.
  expect(await ask('access', 'confirmOwnPin', PIN)).toBe(false)
  expect(await ask('access', 'confirmOwnPin', '56789')).toBe(true)
  // One entry in all, so the refused attempts logged nothing.
  expect(queryOne(db, "SELECT count(*) AS n FROM audit_logs WHERE action = 'CHANGE_PIN'")).toEqual({ n: 1 })
})
