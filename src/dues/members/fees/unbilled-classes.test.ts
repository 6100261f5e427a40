/*
 * Checks what officers are told when members stand in classes that pay nothing, from the import
 * notes to the screens where bills are awaited. The tests price a single class through setPrice,
 * then mostly read the answers through told, which writes the drafts first so that the screens
 * speak of current bills. A class saved with Rp0 counts as decided, while a class whose id is in
 * no fee's prices counts as undecided, and the expected notes turn on that difference.
 */
import { expect, test } from 'vitest'
import { aTable } from '../../../testing/files'
import { aGroup, moveClock, type TestGroup } from '../../../testing/group'
import { setUpPricedHouses } from '../../../testing/priced-houses'
import { waitingBillsNote } from '../../bills/waiting-bills'
import { importMembers, planMemberImport } from '../import/member-import'
import { loadVivovMembers } from '../members'

/** What the three screens say of bills that don't come. */
async function told({ ask }: TestGroup) {
  await ask('bills', 'writeDrafts')
  const { whyEmpty, missingPrices } = await ask('bills', 'ofMonth')
  const { nobodyBilled } = (await ask('home', 'page')).figures!
  const { otherPlaces } = await ask('bills', 'owingPayers')
  return { screens: [nobodyBilled, whyEmpty, otherPlaces[0]], missingPrices }
}

/** Of the group's first fee. The form saves Rp0 for all others. */
async function setPrice({ ask }: TestGroup, className: string) {
  const { classes, fees } = await ask('members', 'fees')
  // Each class gets a key, also those with 0, so afterwards readUnbilledClasses finds no class
  // whose price is undecided.
  const prices = Object.fromEntries(classes.map(({ id, name }) => [id, name === className ? 50_000 : 0]))
  const fee = { label: 'Iuran', mandatory: true, everyMonths: 1, prices }
  return ask('members', 'applyFees', '2025-01', await ask('members', 'saveFee', fee, fees[0]?.id))
}

test('a mosque whose pasted donors pay nothing learns it before they are saved, and wherever it waits for their bills', async () => {
  const group = await aGroup({ kind: 'IBADAH' })
  const { ask, context } = group
  await ask('setup', 'setUp', { address: '', area: '', fees: [], houses: [], startMonth: '2025-01' })
  await setPrice(group, 'Donatur tetap')
  // Starts after the first letter, so it matches with a capital or a small "m".
  const free = 'asuk golongan Jamaah, yang tidak membayar. Yang membayar: Donatur tetap.'
  expect((await ask('members', 'readPasted', 'Budi\nAni')).classNote).toContain(free)
  expect(planMemberImport(context, aTable('Nama', 'Budi')).notes).toEqual([expect.stringContaining(free)])
  // A row that names its class leaves freeClassNote nothing to say.
  expect(planMemberImport(context, aTable('Nama;Golongan', 'Budi;Donatur tetap')).notes).toEqual([])
  await ask('members', 'addPasted', 'Budi\nAni')

  const cause = 'Belum ada jamaah di golongan yang membayar.'
  const way = 'Buka jamaahnya di tab Donatur, lalu pilih golongannya lewat tombol pensil.'
  expect((await told(group)).screens).toEqual(Array(3).fill(`${cause} ${way}`))
  expect(waitingBillsNote(group.as('PETUGAS'))).toBe(cause)

  // Only one of the two donors changes class, hence the single bill below.
  const { classes } = await ask('members', 'form')
  const [{ id, contactName: name }] = loadVivovMembers(group.db)
  await ask('members', 'save', id, { name, classId: classes[1].id })
  moveClock('2025-02-03')
  const { screens, missingPrices } = await told(group)
  expect([screens[0], screens[1], missingPrices]).toEqual([undefined, undefined, undefined])
  expect((await ask('bills', 'ofMonth')).bills).toHaveLength(1)
})

test('houses of a class that came after the fees are missed while bills wait, until somebody has decided its price', async () => {
  const group = await aGroup()
  const { ask, context } = group
  setUpPricedHouses(context)
  await ask('members', 'saveClass', { name: 'Rumah' })
  importMembers(context, aTable('Kode;Golongan', 'A-1;Rumah', 'A-2;Rumah'))
  moveClock('2025-02-03')
  const missing = (members: number) =>
    `Tidak ditagih, karena golongannya belum punya tarif di Jenis vivov: Rumah (${members}).`
  // Both houses are in Rumah, whose id is in no fee's prices: areAll is true and withoutPrice
  // holds Rumah with 2 members. The screens carry that reason themselves, and missingPrices stays
  // undefined.
  expect(await told(group)).toEqual({
    screens: Array(3).fill(`Belum ada rumah di golongan yang membayar. ${missing(2)}`),
    missingPrices: undefined,
  })
  // A-3 names no class and falls into one that has a price. With one bill to come areAll is false,
  // so the note on Rumah moves to missingPrices.
  importMembers(context, aTable('Kode;Mulai', 'A-3;02/2025'))
  expect(await told(group)).toMatchObject({
    screens: [undefined, undefined, expect.stringContaining('belum terbit')],
    missingPrices: missing(2),
  })
  // This saves Rp0 for Rumah too: its houses stay unbilled, but by decision, so the note goes.
  await setPrice(group, 'Rumah dihuni')
  expect((await told(group)).missingPrices).toBeUndefined()
})

test('a price that came after the bills of others went out holds from the month for which it is said to', async () => {
  const group = await aGroup()
  const { ask, context } = group
  setUpPricedHouses(context)
  await ask('members', 'saveClass', { name: 'Rumah' })
  importMembers(context, aTable('Kode;Golongan', 'A-1;Rumah', 'A-2;'))
  const statuses = async () => {
    await ask('bills', 'writeDrafts')
    return (await ask('bills', 'ofMonth')).bills.map(({ status }) => status)
  }
  expect(await statuses()).toEqual(['READY'])
  await ask('bills', 'issue', (await ask('bills', 'ofMonth')).bills[0].id)
  // A-1 is billed for January after all, and the bill already issued stays as it is beside the new
  // draft.
  expect(await setPrice(group, 'Rumah')).toEqual({ members: 2, firstMonth: '2025-01' })
  expect(await statuses()).toEqual(['READY', 'ISSUED'])
})
