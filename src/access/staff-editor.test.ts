/*
 * Runs the staff editor from loading its form to signing in with what was saved. The tests load a
 * form, change a few fields and submit it, as the screen would. They look at what different
 * officers are offered, which complaint comes first, and how a save affects the session.
 */
import { expect, test } from 'vitest'
import { updateRows } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { createArisanGroup } from '../dues/arisan/arisan-group'
import { aGroup, PIN } from '../testing/group'
import { addLocation, roleIdOf } from './testing'

test('the editor offers what one may give, and a collector first', async () => {
  const { ask, as, env, db } = await aGroup()
  const labels = ({ roles }: { roles: { label: string }[] }) => roles.map(({ label }) => label)
  const owners = await ask('access', 'staffEditor')
  // An owner may give any role, so the ones absent here, such as Pelayan, are absent because the
  // app hides them.
  expect(labels(owners)).toEqual(['Pemilik', 'Admin', 'Supervisor', 'Manajer outlet', 'Bendahara', 'Penagih'])
  expect(owners).toMatchObject({ hasSeveralOutlets: false, mayGiveAllOutlets: true })
  expect(owners.roles.map(({ outletMode }) => outletMode).slice(0, 3)).toEqual(['ALL', 'ALL', 'SINGLE'])
  // The collector's role is preselected although it stands last in the list.
  expect(owners.form).toMatchObject({ roleId: roleIdOf(db, 'PETUGAS'), outletMode: 'SINGLE' })

  const waiter = as('PELAYAN').user.id
  const east = addLocation(db, 'Cabang Timur')
  const manager = as('MANAGER').user
  // Manager and waiter are both moved to the eastern branch; the manager's scope would not cover
  // the waiter otherwise.
  for (const id of [manager.id, waiter])
    updateRows(db, 'users', { location_ids_json: JSON.stringify([east]) }, 'id = ?', [id])
  env.session = manager
  const managers = await ask('access', 'staffEditor', waiter)
  // Pelayan appears now because the waiter already has it. Owner and admin are missing because the
  // manager may not give them.
  expect(labels(managers)).toEqual(['Supervisor', 'Manajer outlet', 'Bendahara', 'Pelayan', 'Penagih'])
  expect(managers).toMatchObject({ hasSeveralOutlets: true, mayGiveAllOutlets: false, isFound: true })
  expect(managers.outlets.map(({ name }) => name)).toEqual(['Cabang Timur'])
  // The device's own outlet is outside the manager's scope, so the form proposes the first outlet
  // that the manager may assign.
  expect((await ask('access', 'staffEditor')).form.singleOutlet).toBe(east)
  // Somebody beyond the manager's reach is reported as not found instead of raising an error.
  expect((await ask('access', 'staffEditor', as('ADMIN').user.id)).isFound).toBe(false)
})

test('a new member is saved as the form says, or told what is missing', async () => {
  const { ask, db, env } = await aGroup()
  const east = addLocation(db, 'Cabang Timur')
  const { form } = await ask('access', 'staffEditor')
  const filled = { ...form, name: 'Joko', username: 'joko', pin: '5678', repeatedPin: '5678', phone: '' }
  const save = (changes: Partial<typeof form>) =>
    ask('access', 'saveStaff', undefined, { ...filled, ...changes })
  // Role and PIN are both missing; the role is complained about first.
  await expect(save({ roleId: null, pin: '' })).rejects.toThrow('Pilih peran')
  // The PIN is checked before the username, so one message comes at a time and in a fixed order.
  await expect(save({ pin: '', username: '' })).rejects.toThrow('PIN harus 4–8 digit angka')
  await expect(save({ repeatedPin: '5679' })).rejects.toThrow('Ulangi PIN tidak sama')
  await expect(save({ outletMode: 'SELECTED' })).rejects.toThrow('Centang minimal satu outlet')

  await save({ outletMode: 'SELECTED', chosenOutlets: [east, requireStoreLocationId(db)] })
  // A collector without a phone passes with an empty PIN. The repeated PIN is still "5678" here,
  // and is not compared with the random one.
  await save({ name: 'Tono', username: 'tono', noPhone: true, pin: '', outletMode: 'ALL' })
  const { staff } = await ask('access', 'staff')
  expect(staff.map(({ name, role, outlets }) => [name, role, outlets])).toEqual([
    ['Joko', 'Penagih', 'Cabang Timur, Toko Utama'],
    ['Sari', 'Pemilik', 'Semua outlet'],
    ['Tono', 'Penagih', 'Semua outlet'],
  ])
  // Signing in with the typed PIN shows that the stored hash belongs to it.
  await ask('access', 'signIn', 'joko', '5678')
  expect(env.session?.name).toBe('Joko')
})

test('changing oneself takes effect at once', async () => {
  const { ask, env, context } = await aGroup()
  const { id } = context.user
  const { form, isSelf } = await ask('access', 'staffEditor', id)
  expect(isSelf).toBe(true)
  // The form comes back with empty PIN fields, which leaves the PIN alone; the old one is
  // confirmed below.
  await ask('access', 'saveStaff', id, { ...form, name: 'Sari Dewi' })
  expect(env.session).toMatchObject({ id, name: 'Sari Dewi' })
  expect(await ask('access', 'confirmOwnPin', PIN)).toBe(true)
})

test('a collector neither sees nor changes the staff', async () => {
  const { ask, as, env, context } = await aGroup()
  // Loaded while the owner is still signed in, since the collector would be refused the form
  // itself.
  const { form } = await ask('access', 'staffEditor')
  env.session = as('PETUGAS').user
  const refused = 'Anda tidak memiliki akses untuk tindakan ini'
  // The staff page carries the refusal as data so that it can still be drawn, while the editor and
  // the save reject.
  expect(await ask('access', 'staff')).toMatchObject({ refusal: refused, staff: [] })
  await expect(ask('access', 'staffEditor', context.user.id)).rejects.toThrow(refused)
  const mine = { ...form, name: 'Joko', username: 'joko', pin: '5678', repeatedPin: '5678' }
  await expect(ask('access', 'saveStaff', undefined, mine)).rejects.toThrow(refused)
})

test('an officer who is added in the arisan group can sign in', async () => {
  const { ask, context } = await aGroup()
  const arisan = createArisanGroup(context, 'Arisan PKK')
  // The device now works in the arisan group, yet the form must go on proposing the main outlet.
  await ask('arisan', 'switchGroup', arisan)
  const { form } = await ask('access', 'staffEditor')
  const filled = { ...form, name: 'Joko', username: 'joko', pin: PIN, repeatedPin: PIN }
  // Naming the arisan group as the outlet is refused; the untouched form is accepted below.
  await expect(ask('access', 'saveStaff', undefined, { ...filled, singleOutlet: arisan })).rejects.toThrow(
    'Staf masuk lewat outlet utama',
  )
  await ask('access', 'saveStaff', undefined, filled)
  await ask('access', 'signIn', 'joko', PIN)
})
