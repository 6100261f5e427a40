/*
 * Asks the members' pages of a group that is set up afresh before each test, and compares what
 * officers would be shown. The tests change rows directly, import houses or move the clock, then
 * read through ask, so that permissions and reads are checked together. After moving the clock a
 * test generates the bills itself, and issues them only where they should count as owed.
 */
import { beforeEach, expect, test } from 'vitest'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { execute, insertRow } from '../../core/database'
// Loading every feature takes long on a busy machine: it must not count as a test's time.
import '../../doors'
import { runVivovSetup } from '../../setup/first-setup'
import { aTable } from '../../testing/files'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { importMembers } from './import/member-import'
import { loadVivovMembers } from './members'
import { createMemberFromForm } from './save-member'

/** Eight houses of block C, whose bills of February are issued, and one without a block. */
let group: TestGroup

// The order matters: the houses and their fee must exist before the clock reaches the first billed
// month, and issuing takes what generating returns. Each of the nine houses then starts with an
// open bill of 50,000 for February.
beforeEach(async () => {
  group = await aGroup()
  const { context } = group
  runVivovSetup(context, {
    address: '',
    area: '',
    fees: [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }],
    houses: [{ block: 'C', first: 1, last: 8 }],
    startMonth: '2025-02',
  })
  createMemberFromForm(context, { code: '9', name: 'Budi', phone: '0812 3456 7890' })
  moveClock('2025-02-01')
  issueReadyInvoices(context, generateDueDuesInvoices(context))
})

/**
 * The changes become part of the statement as written, so one call can set several columns; only
 * the code is bound. It reaches every bill of the member's schedule, which here is just
 * February's.
 */
const setBill = (code: string, changes: string) =>
  execute(
    group.db,
    `UPDATE bill_invoices SET ${changes} WHERE schedule_id = (SELECT schedule_id FROM vivov_members WHERE code = ?)`,
    [code],
  )

test('the board tells for every house how it stands with its bill', async () => {
  const { db, ask } = group
  setBill('C-1', "status = 'PAID'")
  setBill('C-2', "status = 'PAID'")
  // The mark on the lines is what turns a paid bill from LUNAS into DI_MUKA. C-1 is paid without
  // it, for comparison.
  execute(
    db,
    `UPDATE bill_invoice_lines SET detail_json = '{"prepaid":true}' WHERE invoice_id IN
       (SELECT id FROM bill_invoices WHERE number LIKE ?)`,
    ['C2-%'],
  )
  setBill('C-3', "status = 'PART'")
  setBill('C-4', "status = 'PAID', subtotal_idr = 0")
  // The board reads only bills that are ISSUED, PART or PAID, so these three houses stand there as
  // if they had none.
  for (const code of ['C-5', 'C-6', 'C-7']) setBill(code, "status = 'DRAFT'")
  // Both are empty, but only C-5 lacks a bill and shows KOSONG. The issued bill of C-8 goes before
  // its emptiness and gives BELUM.
  execute(db, "UPDATE vivov_members SET occupancy = 'KOSONG' WHERE code IN ('C-5', 'C-8')")
  const { id } = loadVivovMembers(db, { search: 'C-6' })[0]
  const relief = { member_id: id, fee_code: 'keamanan', mode: 'FREE', reason: 'Sakit', status: 'DISETUJUI' }
  const period = { from_period: '2025-02', until_period: '2025-02' }
  insertRow(db, 'vivov_reliefs', { id: 'r', ...relief, ...period, created_at: '', updated_at: '' })

  const { blocks } = await ask('members', 'tab', {})
  // Of block C, four count as billed: C-1, C-2, C-3 and C-8. C-4 has a bill of 0 and C-5 to C-7
  // have only drafts. Paid are C-1 and C-2; a part payment doesn't count.
  expect(blocks?.map(({ block, paid, billable }) => [block, paid, billable])).toEqual([
    ['', 0, 1],
    ['C', 2, 4],
  ])
  expect(blocks?.[1].members.map(({ state }) => state)).toEqual([
    'LUNAS',
    'DI_MUKA',
    'SEBAGIAN',
    'KERINGANAN',
    'KOSONG',
    'KERINGANAN',
    'NONE',
    'BELUM',
  ])
  // The relief covers its last month, too, but ends with February.
  const march = await ask('members', 'tab', { month: '2025-03' })
  expect(march.blocks?.[1].members.filter(({ hasRelief }) => hasRelief)).toEqual([])
})

test('who had paid ahead before the group used the program is nowhere shown as unbilled', async () => {
  const { ask, context } = group
  // D-2 brings an old debt besides being paid up to April. It isn't a bill of April, so the board
  // can show DI_MUKA while the collecting round still asks for 85,000.
  importMembers(context, aTable('Kode;Lunas sampai;Tunggakan', 'D-1;04/2025;', 'D-2;04/2025;85000'))
  const shown = async () => {
    // Skips the houses without a block and block C, which sort before D. Without a month the board
    // takes the present one, so moving the clock changes what is read here.
    const [, , { paid, billable, members }] = (await ask('members', 'tab', {})).blocks!
    const details = await Promise.all(members.map(({ memberId }) => ask('members', 'detail', memberId)))
    const { houses } = await ask('cashbook', 'collectRound', '')
    return [
      `${paid}/${billable}`,
      ...members.map(({ state }) => state),
      ...details.map(({ paidBefore }) => paidBefore),
      ...houses.filter(({ code }) => code.startsWith('D')).map(({ standingText }) => standingText),
    ]
  }
  const text = 'Lunas sampai April 2025 menurut catatan lama.'
  const owes = 'Belum bayar Rp85.000 (1\u00a0tagihan)'
  moveClock('2025-04-30')
  generateDueDuesInvoices(context)
  // 0/0, as neither house has a bill for April: being paid by the old books adds nothing to the
  // count. The round names the house that owes first, so D-2 comes before D-1.
  expect(await shown()).toEqual(['0/0', 'DI_MUKA', 'DI_MUKA', text, text, owes, text])
  moveClock('2025-05-01')
  generateDueDuesInvoices(context)
  // May is past what was paid before. Its bills are generated but not issued, and drafts don't
  // count, hence NONE and "Belum ditagih".
  expect(await shown()).toEqual(['0/0', 'NONE', 'NONE', undefined, undefined, owes, 'Belum ditagih'])
  const [{ id }] = loadVivovMembers(group.db, { search: 'D-1' })
  const billDay = async () => (await ask('members', 'detail', id)).draftDay
  expect(await billDay()).toBe('tanggal 1')
  await ask('members', 'end', id, 'PINDAH')
  expect(await billDay()).toBeUndefined()
})

test('a house that has owed for long is asked for all of it, though its page shows only the latest bills', async () => {
  const { context, ask } = group
  // One run makes up for all months since February. February to December are 11 bills, 550,000 in
  // all, though the page lists 8: the total must not be summed from the listed ones.
  moveClock('2025-12-01')
  issueReadyInvoices(context, generateDueDuesInvoices(context))
  const [{ id }] = loadVivovMembers(group.db, { search: 'budi' })
  const { bills, openTotal } = await ask('members', 'detail', id)
  expect([bills.length, openTotal]).toEqual([8, 11 * 50_000])
})

test('who may not see names and numbers does not get them', async () => {
  const { context, env, ask } = group
  const [{ id }] = loadVivovMembers(group.db, { search: 'budi' })
  // Keeps the same user and replaces all permissions by those given, so each call starts from
  // nothing rather than adding to the last.
  const signIn = (...permissions: string[]) => {
    env.session = { ...context.user, permissions: new Set(permissions) }
  }
  // Searches by the code, because an officer who sees no names must still find the house.
  const seen = async () => {
    const { members } = await ask('members', 'tab', { search: '9' })
    const { member, contacts, openTotal } = await ask('members', 'detail', id)
    return [members?.[0].name, member.contactName, member.contactPhone, contacts[0]?.phone, openTotal]
  }
  expect(await seen()).toEqual(['Budi', 'Budi', '081234567890', '081234567890', 50_000])
  signIn('customers.view')
  expect(await seen()).toEqual(['Budi', 'Budi', '0812•••••890', '0812•••••890', 50_000])
  signIn('services.operate')
  // The amount stays visible without names and numbers: what a house owes is not hidden with its
  // contact.
  expect(await seen()).toEqual(['', '', null, undefined, 50_000])
  expect((await ask('members', 'detail', id)).link).toBeUndefined() // its address would open the member's bills
  await expect(ask('members', 'form', id)).rejects.toThrow('tidak memiliki akses')
})

test('the forms begin with what fits', async () => {
  const { ask, db } = group
  const { classes, defaultClasses, firstBilledMonth } = await ask('members', 'form')
  const nameOf = (id?: string) => classes.find(entry => entry.id === id)
  expect(nameOf(defaultClasses.DIHUNI)).toMatchObject({ name: 'Rumah dihuni', monthlyDues: 50_000 })
  expect(nameOf(defaultClasses.KOSONG)?.name).toBe('Rumah kosong')
  // February is billed already, so a new member begins with March.
  expect(firstBilledMonth).toBe('2025-03')
  const [unnamed] = loadVivovMembers(db, { search: 'C-1' })
  expect((await ask('members', 'form', unnamed.id)).member?.contactName).toBe('')
  const { member, contacts } = await ask('members', 'detail', unnamed.id)
  expect([member.contactName, contacts[0].name]).toEqual(['Nama belum diisi', 'Nama belum diisi'])

  const { fees, templates } = await ask('members', 'fees')
  expect(fees.map(({ cycleLabel }) => cycleLabel)).toEqual(['Tiap bulan'])
  // The setup has already made this fee, so it isn't offered again as a template.
  expect(templates.map(({ code }) => code)).not.toContain('keamanan')
  const [lived] = (await ask('members', 'classes')).classes
  // Nine are the eight houses of block C and house 9.
  expect(lived).toMatchObject({ activeMembers: 9, monthlyDues: 50_000 })
})
