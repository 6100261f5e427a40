/*
 * Runs pasted text through reading and saving in a test group, and checks that a refused save
 * leaves the members as they were.
 */
import { expect, test } from 'vitest'
import { aGroup } from '../../testing/group'
import { loadVivovMembers } from './members'
import { readPastedList, saveMembersFromPaste } from './paste-members'
import { createMemberFromForm } from './save-member'

test('a pasted list becomes members in its order, or nothing', async () => {
  const { db, context } = await aGroup({ kind: 'KOMUNITAS' })
  createMemberFromForm(context, { name: 'Joko' })
  const names = () => loadVivovMembers(db).map(({ code, contactName }) => `${code} ${contactName}`)
  const { rows } = readPastedList(context, '1. Siti\n2. Ani 0812 3456 7890\n3. 0812 3456 7891')
  expect(() => saveMembersFromPaste(context, rows)).toThrow('Baris 3 perlu diperiksa dulu')
  expect(() => saveMembersFromPaste(context, [])).toThrow('Belum ada baris untuk disimpan')
  // These two rows are fine in themselves: the month is refused while the first member is being
  // checked, inside the transaction, so Joko is still alone afterwards.
  expect(() => saveMembersFromPaste(context, rows.slice(0, 2), 'x')).toThrow('Bulan mulai')
  expect(names()).toEqual(['A-001 Joko'])
  saveMembersFromPaste(context, rows.slice(0, 2))
  expect(names()).toEqual(['A-001 Joko', 'A-002 Siti', 'A-003 Ani'])
})
