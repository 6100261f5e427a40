/*
 * Checks that the words about bills follow the kind of group and how often its fees are billed.
 * The first tests call the word functions on a new group with one saved fee, and the last goes
 * from set-up to the payment form through the group's own requests.
 */
import { expect, test } from 'vitest'
import { queryAll } from '../../core/database'
import { aGroup, moveClock } from '../../testing/group'
import { saveFeeCatalogEntry } from '../members/fees/fees'
import { billDays, billingWords, draftNote } from './bill-words'

const fee = { label: 'Kas', mandatory: true, prices: {}, everyMonths: 1 }

test.each([
  ['LINGKUNGAN', { payer: 'Warga', block: 'Blok' }, 'rumah'],
  ['IBADAH', { payer: 'Donatur', block: null }, 'anggota'],
] as const)('the words of the bills follow the kind of group: %s', async (kind, words, members) => {
  const { context, db } = await aGroup({ kind })
  saveFeeCatalogEntry(context, fee)
  expect(billingWords(context)).toEqual(words)
  // The day is the due day less the days drafts are made before it, which gives 1 with a new
  // group's settings.
  expect(draftNote(db)).toBe(`Draf dibuat otomatis tanggal 1 untuk semua ${members} aktif.`)
})

// Each change alone leaves no fee that is billed monthly, so there is no draft day and both texts
// are undefined.
test.each([{ mandatory: false }, { everyMonths: 12 }])(
  'nobody is promised monthly bills where the only fee is %o',
  async changes => {
    const { context, db } = await aGroup({ kind: 'IBADAH' })
    saveFeeCatalogEntry(context, { ...fee, ...changes })
    expect([draftNote(db), billDays(db)]).toEqual([undefined, undefined])
  },
)

// The fee falls in January. From December one month ahead reaches it; from March 2025 the next is
// ten months off, so only the choice of 12 does.
test.each([
  ['2024-12-10', '2025-01', 'Vivov tahunan ditagih Januari 2025.', [1, 3, 6, 12]],
  [
    '2025-01-10',
    '2025-02',
    'Vivov tahunan ditagih Januari 2026. Bisa diubah di Pengaturan, "Atur kelompok".',
    [12],
  ],
  ['2025-03-10', '2025-03', 'Vivov tahunan ditagih Januari 2026.', [12]],
])(
  'on %s, a club that begins in %s and only has a yearly fee reads when it is billed, and can take it ahead',
  async (today, startMonth, words, monthsAhead) => {
    const { ask, db } = await aGroup({ kind: 'KOMUNITAS' })
    moveClock(today)
    const fees = [{ code: 'tahunan', prices: { BIASA: 100_000 } }]
    await ask('setup', 'setUp', { address: '', area: '', fees, houses: [], startMonth })
    expect(await ask('bills', 'ofMonth')).toMatchObject({ whyEmpty: words })
    await ask('members', 'addPasted', 'Budi')
    const [memberId] = queryAll<{ id: string }>(db, 'SELECT id FROM vivov_members').map(({ id }) => id)
    const form = await ask('bills', 'paymentForm', { memberId })
    expect(form.monthsAhead.map(({ months }) => months)).toEqual(monthsAhead)
  },
)
