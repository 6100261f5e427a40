/*
 * Follows officers through adding, ending and handing over, mostly by way of the same door that
 * the screens use. Each test starts with a fresh group and moves the clock by hand, since terms,
 * bills and reminders all depend on today. Bills, payments and cash are set up by calling their
 * services directly.
 */
import { expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { openDuesAutoShift } from '../../../cash/auto-shifts'
import { recordCashMovement } from '../../../cash/shift-cash'
import { queryAll, queryOne } from '../../../core/database'
import { listOfficersWithBlocks } from '../../../group/officers'
import { runVivovSetup } from '../../../setup/first-setup'
import { anArisan } from '../../../testing/arisan'
import { aGroup, moveClock } from '../../../testing/group'
import { issueReadyBills } from '../../bills/issue-bills'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { setCollectorBlocks } from '../../cashbook/collectors/collectors'
import { publishClosing } from '../closing-steps'
import { canonicalJsonSha256 } from '../fingerprint'
import { loadOfficers } from './answers/officer-pages'
import { getHandover } from './handovers'

/**
 * No linked account, so the reminder to create one can come up after a handover.
 */
const treasurer = { name: 'Bu Ani', position: 'BENDAHARA', userId: null }

test('a group has one treasurer at a time, and remembers those before', async () => {
  const { ask, context } = await aGroup()
  // Extra spaces on purpose: the list below must show "Bu Ani".
  const id = await ask('officers', 'add', { ...treasurer, name: ' Bu   Ani ' })
  await expect(ask('officers', 'add', treasurer)).rejects.toThrow(
    'Sudah ada Bendahara. Pakai Ganti pengurus supaya riwayatnya tercatat.',
  )
  await expect(ask('officers', 'add', { ...treasurer, position: 'RAJA' })).rejects.toThrow(
    'Jabatan tidak dikenal',
  )
  await expect(ask('officers', 'update', id, { name: 'a'.repeat(81), userId: null })).rejects.toThrow(
    'terlalu panjang',
  )
  // Five days before the term began, so ending it now must not give a last day earlier than the
  // first.
  moveClock('2025-01-05')
  await ask('officers', 'endTerm', id)
  await expect(ask('officers', 'endTerm', id)).rejects.toThrow('Masa jabatan ini sudah selesai')
  const next = await ask('officers', 'add', { ...treasurer, userId: context.user.id })
  // Null takes away the account that was linked a line above.
  await ask('officers', 'update', next, { name: 'Pak Dedi', userId: null })
  expect(await ask('officers', 'list')).toMatchObject({
    serving: [{ name: 'Pak Dedi', position: 'Bendahara', userId: null }],
    ended: [{ name: 'Bu Ani', fromOn: '2025-01-10', toOn: '2025-01-10' }],
  })
})

test('the books are handed over with their arrears, once both sides agree', async () => {
  const { ask, db, context } = await aGroup()
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }]
  runVivovSetup(context, {
    address: '',
    area: '',
    fees,
    houses: [{ block: 'A', first: 9, last: 10 }],
    startMonth: '2025-01',
  })
  const officer = await ask('officers', 'add', treasurer)
  // Two months of bills for two houses at 50,000 each, which makes 200,000 before any payment.
  for (const day of ['2025-01-10', '2025-02-10']) {
    moveClock(day)
    issueReadyBills(context, generateDueDuesInvoices(context))
  }
  // Either of the two bills of A-10 will do, as arrears are added up by house.
  const bill = queryOne<{ id: string }>(db, "SELECT id FROM bill_invoices WHERE number LIKE 'A10-%'")!.id
  // A part payment, so the bill stays open with 30,000. It is also the only cash the group has.
  payMemberInvoices(context, { invoiceIds: [bill], amount: 20_000, method: 'CASH', key: 'part' })
  anArisan(
    context,
    queryAll<{ id: string }>(db, 'SELECT id FROM vivov_members').map(({ id }) => id),
  )
  // January has ended by now, and its report should be named in the snapshot.
  publishClosing(context, '2025-01')
  moveClock('2025-03-01')

  await expect(ask('officers', 'startHandover', officer, ' bu  ANI')).rejects.toThrow(
    'sama dengan pengurus lama',
  )
  const id = await ask('officers', 'startHandover', officer, 'Pak Dedi')
  const { snapshot, textHash } = getHandover(db, id)
  // The snapshot has been through JSON and back, and must still give the stored hash.
  expect(canonicalJsonSha256(snapshot)).toBe(textHash)
  // A-9 owes two full bills. A-10 owes 30,000 and 50,000, still counted as two bills, and comes
  // second although plain text order would put it first.
  expect(snapshot).toMatchObject({
    total: 20_000,
    arrears: [
      { code: 'A-9', bills: 2, amount: 100_000 },
      { code: 'A-10', bills: 2, amount: 80_000 },
    ],
    arrearsTotal: 180_000,
    arisans: [{ rounds: 2, done: 0, fund: 0 }],
    reports: ['Januari 2025'],
  })
  // One side alone is not enough, so finishing in between is refused.
  await ask('officers', 'agree', id, 'BARU')
  await expect(ask('officers', 'finish', id)).rejects.toThrow('perlu menyetujui laporan dulu')
  await ask('officers', 'agree', id, 'LAMA')
  // Three days after the report, to show that the successor's term starts on the report's day and
  // not on this one.
  moveClock('2025-03-04')
  const successor = await ask('officers', 'finish', id)
  expect(await ask('officers', 'list')).toMatchObject({
    serving: [{ id: successor, name: 'Pak Dedi', position: 'Bendahara', fromOn: '2025-03-01' }],
    ended: [{ name: 'Bu Ani', toOn: '2025-02-28' }],
    handovers: [],
  })
  // The count of changed rows shows that finishing again answers the same id without writing
  // anything, not even an audit entry.
  const changes = db.connection.totalChanges()
  expect(await ask('officers', 'finish', id)).toBe(successor)
  expect(db.connection.totalChanges()).toBe(changes)
  await expect(ask('officers', 'cancel', id)).rejects.toThrow('Serah terima ini sudah selesai')
})

test("the paper names what collectors carry, and a new treasurer's account is left to do", async () => {
  const { ask, context, as } = await aGroup()
  // "Dewinta" contains "Dewi" but is another name, so her account must not count as the new
  // treasurer's.
  as('ADMIN', 'Dewinta')
  const joko = as('PETUGAS', 'Joko')
  openDuesAutoShift(joko)
  // Cash in the collector's own shift, which the report must show right below the cash total.
  recordCashMovement(joko, { type: 'IN', amount: 85_000, reason: 'iuran' })
  const id = await ask('officers', 'startHandover', await ask('officers', 'add', treasurer), 'Dewi')
  const { lines, leftToDo } = (await ask('officers', 'handover', id))!
  const total = lines.findIndex(({ leftText }) => leftText === 'Jumlah kas')
  expect(lines[total + 1]).toMatchObject({ leftText: 'Di antaranya masih di penagih', rightText: 'Rp85.000' })
  // While the handover is running, there is no new treasurer to remind about.
  expect(leftToDo).toBeUndefined()

  for (const side of ['LAMA', 'BARU'] as const) await ask('officers', 'agree', id, side)
  const successor = await ask('officers', 'finish', id)
  const left = (officer = context) => loadOfficers(officer).leftToDo
  expect((await ask('officers', 'handover', id))?.leftToDo).toBe(left())
  expect(left()).toMatch(/^Buatkan akun untuk Dewi di Akun masuk & PIN, /)
  // Only an owner can give the owner's role, so others who manage officers get one more sentence.
  expect(left(as('ADMIN'))).toMatch(/ Peran itu hanya bisa diberi oleh Pemilik\.$/)
  expect(left(as('CASHIER'))).toBeUndefined()
  // Thirty days before this is 2025-01-11. The term began on 2025-01-10, so the reminder has
  // lapsed.
  moveClock('2025-02-10')
  expect(left()).toBeUndefined()
  // Back within the month, so that silence from here on comes from the account and not from the
  // date.
  moveClock('2025-01-12')
  await ask('officers', 'update', successor, { name: 'Dewi', userId: context.user.id })
  expect(left()).toBeUndefined()
  await ask('officers', 'update', successor, { name: 'Dewi', userId: null })
  // An account with a longer name that holds "Dewi" as a whole word is taken as hers. The list
  // falls silent, while the handover page now asks to check the account instead of creating one.
  as('OWNER', 'Bu Dewi Lestari')
  expect(left()).toBeUndefined()
  expect((await ask('officers', 'handover', id))?.leftToDo).toMatch(
    /^Periksa akun Dewi di Akun masuk & PIN, /,
  )
})

test('a collector has one successor, who keeps the blocks; a second handover can only be cancelled', async () => {
  const { ask, db, context, as } = await aGroup()
  setCollectorBlocks(context, as('PETUGAS').user.id, ['A'])
  // Giving blocks to the collector's account has made him an officer, and both handovers start
  // from that one term.
  const [{ id: officer }] = listOfficersWithBlocks(db)
  const first = await ask('officers', 'startHandover', officer, 'Joko')
  const second = await ask('officers', 'startHandover', officer, 'Tono')
  for (const id of [first, second])
    for (const side of ['LAMA', 'BARU'] as const) await ask('officers', 'agree', id, side)
  await ask('officers', 'finish', first)
  // Both sides agreed here too, but the first handover has already ended the term.
  await expect(ask('officers', 'finish', second)).rejects.toThrow('Masa jabatan ini sudah selesai')
  // The failed finish recorded no successor, so this handover still counts as running and can be
  // cancelled.
  await ask('officers', 'cancel', second)
  expect(await ask('officers', 'handover', second)).toBeNull()
  // The blocks moved to the successor, but the old collector's account did not.
  expect(listOfficersWithBlocks(db)).toMatchObject([{ name: 'Joko', blocks: ['A'], userId: null }])
})
