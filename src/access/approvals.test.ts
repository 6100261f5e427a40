/*
 * Tests how a second officer's consent is obtained, which outlets' documents an officer may open,
 * and how wrong PINs are counted. Each test builds its own group, whose owner is Sari, and adds
 * officers with `as`. Approvals are checked by the user id they return or by the text of the
 * refusal. Wrong PINs add up within a test until a right one, so the order of the calls matters,
 * above all in the last test.
 */
import { expect, test } from 'vitest'
import { inTransaction, updateRows } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { memoryDatabase } from '../testing/database'
import { aGroup, moveClock, PIN } from '../testing/group'
import { approveWithChairPin, needsOtherApprover, resolveVoidApprover } from './approvals'
import { ensureDocumentInUserScope, restrictedLocationIds } from './outlet-scope'
import { confirmOwnPin } from './own-pin'
import { signIn } from './sign-in'
import { addLocation } from './testing'

/**
 * Three distinct texts, so that each refusal below shows which rule caused it.
 */
const texts = { notAllowed: 'tidak bisa', required: 'minta Ketua', ownItem: 'bukan sendiri' }

test('whoever recorded an item approves it only while nobody else could', async () => {
  const { context: owner, as, db } = await aGroup()
  const cashier = as('CASHIER', 'Budi')
  // Leaving out the username stands for approving without credentials; an empty one still counts
  // as something typed.
  const approve = (context: typeof owner, creatorId: string, username?: string, pin = PIN) =>
    approveWithChairPin(context, username === undefined ? undefined : { username, pin }, texts, creatorId)

  expect(needsOtherApprover(owner)).toBe(false)
  expect(approve(owner, owner.user.id)).toBe(owner.user.id)
  // Typed names are trimmed and lowercased before the lookup, so this finds `sari`.
  expect(approve(cashier, cashier.user.id, ' SARI ')).toBe(owner.user.id)

  // From here on a second officer can approve as chair, which ends the owner's exemption for own
  // items.
  const chair = as('SUPERVISOR', 'Hadi')
  expect(needsOtherApprover(owner)).toBe(true)
  expect(() => approve(owner, owner.user.id)).toThrow('minta Ketua')
  // Typing one's own PIN doesn't get round the rule; just the reason given differs from the line
  // above.
  expect(() => approve(owner, owner.user.id, 'sari')).toThrow('bukan sendiri')
  expect(approve(owner, owner.user.id, 'hadi')).toBe(chair.user.id)
  expect(approve(chair, owner.user.id)).toBe(chair.user.id)

  expect(() => approve(cashier, owner.user.id)).toThrow('minta Ketua')
  // Budi's PIN is right, so the refusal comes from his missing right, which is checked after the
  // PIN.
  expect(() => approve(owner, cashier.user.id, 'budi')).toThrow('tidak bisa')
  const wrong = 'Username atau PIN Ketua salah'
  // The PIN is not trimmed here, unlike the username: a trailing space makes it wrong.
  expect(() => approve(cashier, owner.user.id, 'hadi', `${PIN} `)).toThrow(wrong)
  expect(() => approve(cashier, owner.user.id, '', '')).toThrow(wrong)
  updateRows(db, 'users', { active: 0 }, 'id = ?', [chair.user.id])
  // A switched-off account gets the same answer as a wrong PIN.
  expect(() => approve(cashier, owner.user.id, 'hadi')).toThrow(wrong)
  expect(needsOtherApprover(owner)).toBe(false)
})

test('an owner approves by PIN what an older role list lacks, but not by being signed in', async () => {
  const { as, db, context } = await aGroup()
  // Has to come before `as`, so that the owner's context is built from the emptied role.
  updateRows(db, 'roles', { permissions_json: '[]' }, "system_role = 'OWNER'", [])
  const owner = as('OWNER', 'Sari')
  // With no creator the own-item rule can't apply, so the refusal shows that the signed-in context
  // lacks the chair's right.
  expect(() => approveWithChairPin(owner, undefined, texts, null)).toThrow('minta Ketua')
  // The PIN path reads the role afresh through `rolePermissions`, which gives an owner the right
  // despite the empty list.
  expect(approveWithChairPin(owner, { username: 'sari', pin: PIN }, texts, null)).toBe(context.user.id)
})

test('a supervisor lets a cashier take a sale back', async () => {
  const { context: owner, as } = await aGroup()
  const cashier = as('CASHIER')
  // Whoever holds the right approves by being signed in, without credentials.
  expect(resolveVoidApprover(owner, undefined)).toBe(owner.user.id)
  expect(resolveVoidApprover(cashier, { username: 'sari', pin: PIN })).toBe(owner.user.id)
  expect(() => resolveVoidApprover(cashier, undefined)).toThrow('memerlukan otorisasi supervisor')
  expect(() => resolveVoidApprover(cashier, { username: 'cashier', pin: PIN })).toThrow('tidak memiliki hak')
  expect(() => resolveVoidApprover(cashier, { username: 'sari', pin: '0000' })).toThrow(
    'PIN supervisor salah',
  )
})

test('documents of other outlets stay closed, unless the officer works at every one', async () => {
  const { as, db } = await aGroup()
  const { id } = as('CASHIER').user
  const here = requireStoreLocationId(db)
  const workAt = (...ids: string[]) =>
    updateRows(db, 'users', { location_ids_json: JSON.stringify(ids) }, 'id = ?', [id])
  workAt(here)
  // With a single outlet, a list naming it covers everything and so restricts nothing.
  expect(restrictedLocationIds(db, id)).toBeUndefined()
  // The stored list stays the same, but no longer covers every outlet and starts to restrict.
  const east = addLocation(db, 'Cabang Timur')
  expect(() => ensureDocumentInUserScope(db, id, east)).toThrow(
    'Dokumen ini milik outlet Cabang Timur — di luar akses Anda',
  )
  // A document without a location counts as the default outlet's, where this officer still works.
  ensureDocumentInUserScope(db, id, null)
  workAt(east)
  expect(() => ensureDocumentInUserScope(db, id, null)).toThrow('di luar akses Anda')
  workAt(here, east)
  // Covering every live outlet lifts the restriction altogether, so even an unknown location id
  // passes.
  ensureDocumentInUserScope(db, id, 'closed long ago')
})

test('sign-in, approvals and the own PIN share one count of wrong PINs, which outlives a restart', async () => {
  const { context: owner, as, ask, env, db } = await aGroup()
  const cashier = as('CASHIER')
  // Returns a function for `toThrow` to call. The refusal also rolls back the transaction, and the
  // wrong PIN must count all the same.
  const approve = (pin: string) => () =>
    inTransaction(db, () => approveWithChairPin(cashier, { username: 'Sari', pin }, texts, null))
  expect(approve('0001')).toThrow('salah')
  expect(approve('0002')).toThrow('salah')
  expect(() => resolveVoidApprover(cashier, { username: 'sari', pin: '0003' })).toThrow('salah')
  expect(await confirmOwnPin(owner, '0004')).toBe(false)
  // The fifth wrong PIN in a row, over four different ways in; it is still answered as wrong, and
  // the lock shows from the next try.
  await expect(ask('access', 'signIn', 'sari', '0005')).rejects.toThrow('salah')

  const locked = 'Terlalu banyak percobaan'
  // Even the right PIN is refused now, because the lock is checked before the PIN.
  expect(approve(PIN)).toThrow(locked)
  await expect(confirmOwnPin(owner, PIN)).rejects.toThrow(locked)
  // An empty database with the same device values: the lock holds, so the count doesn't live in
  // the database.
  await expect(signIn({ ...env, db: memoryDatabase() }, 'sari', PIN)).rejects.toThrow(locked)
  // Moves the clock past the end of the lock, after which the right PIN works again.
  moveClock('2025-01-10T09:01')
  expect(approve(PIN)()).toBe(owner.user.id)
})
