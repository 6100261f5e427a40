/*
 * Follows a few phone numbers through one database, where members of two groups and payers from a
 * file give the same number under different names. Each step leaves its customers behind for the
 * next, so the order of imports and group switches decides which notes are expected. Between
 * houses a shared number only earns a note, while in a group of persons it keeps a second person
 * out.
 */
import { expect, test } from 'vitest'
import { queryAll } from '../../../core/database'
import { autoMergeCustomersByPhone } from '../../../customers/auto-merge'
import { joinContact } from '../../../customers/families'
import { importPurposes } from '../../../documents/imports/answers/offered-imports'
import { applyImport, planImport } from '../../../documents/imports/run'
import { aTable } from '../../../testing/files'
import { aGroup } from '../../../testing/group'
import { createArisanGroup, otherGroupLocation, switchGroupLocation } from '../../arisan/arisan-group'
import { importMembers, planMemberImport } from '../import/member-import'

test('a list adds people under its own names, whoever else their numbers are known by', async () => {
  const { context, db, ask } = await aGroup()
  // Covers the members of both groups, as the query has no location filter. Merging by phone runs
  // first, so a merge that renamed somebody would show here.
  const names = () => {
    autoMergeCustomersByPhone(db, { fullScan: true })
    return queryAll<{ name: string }>(
      db,
      `SELECT c.name FROM vivov_members m ${joinContact('m.customer_id')} ORDER BY m.rowid`,
    ).map(({ name }) => name)
  }
  const taking = (...lines: string[]) => {
    // The plan is read before the import, as afterwards the list's own people would already be
    // known.
    const said = planMemberImport(context, aTable(...lines)).rows.map(({ problems, notes }) =>
      [...problems, ...notes].find(text => text.startsWith('Nomor')),
    )
    importMembers(context, aTable(...lines))
    return said
  }
  expect(
    taking('Kode;Nama;HP', 'C-1;Joko;081211110000', 'C-2;Ani;081222220000', 'C-3;Wati;0812 2222 0000'),
  ).toEqual([undefined, undefined, 'Nomor ini dikenal atas nama Ani'])

  switchGroupLocation(db, createArisanGroup(context, 'Arisan PKK'))
  const list = 'Bu Joko 0812 1111 0000\nANI 0812 2222 0000\nEdi 0812 3333 0000'
  // Joko holds the first number but is no member of this group, so it is noted, not refused. ANI
  // counts as the name Ani, and nobody holds Edi's number yet.
  const { rows } = await ask('members', 'readPasted', list)
  expect(rows.map(({ notes }) => notes)).toEqual([['Nomor ini dikenal atas nama Joko'], [], []])
  const terms = { name: 'Arisan', firstOn: '2025-01-10', amount: 50_000, cut: 0, disclaimerAccepted: true }
  await ask('arisan', 'quickSetUp', { ...terms, every: 'MONTH', order: 'KOCOK', lateRule: 'POTONG' }, list)
  expect(() => taking('Nama;HP', 'Wati;081222220000')).toThrow(
    'Baris 2: Nomor telepon sudah dipakai pelanggan "Ani"',
  )

  switchGroupLocation(db, otherGroupLocation(db)!.id)
  expect(taking('Kode;Nama;HP', 'C-4;Bu Edi;081233330000')).toEqual(['Nomor ini dikenal atas nama Edi'])
  expect(names()).toEqual(['Joko', 'Ani', 'Wati', 'Bu Joko', 'Ani', 'Edi', 'Bu Edi'])

  const { importer } = importPurposes.customers
  const payers = aTable('Nama;HP;Deposit', 'Pak Joko;081211110000;5000', 'Edi;081233330000;7000')
  expect(planImport(context, importer, payers).rows.map(({ warnings }) => warnings[0])).toEqual([
    'Nomor ini dikenal atas nama Joko',
    expect.any(String),
  ])
  // The deposits go to Joko and Edi, though Bu Joko and Bu Edi have the same numbers, and "Pak
  // Joko" renames nobody.
  applyImport(context, importer, payers)
  expect(names()).toEqual(['Joko', 'Ani', 'Wati', 'Bu Joko', 'Ani', 'Edi', 'Bu Edi'])
  expect(
    queryAll(db, 'SELECT c.name, amount FROM customer_credits k JOIN customers c ON c.id = k.customer_id'),
  ).toEqual([
    { name: 'Joko', amount: 5000 },
    { name: 'Edi', amount: 7000 },
  ])
})
