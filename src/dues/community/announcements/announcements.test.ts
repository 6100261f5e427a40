/*
 * Runs announcements through their whole life: refused drafts, opening hours, who may post, who
 * receives, how replies rank, follow-up texts and the collection after a death. Each test starts
 * from a group made by aGroup, or by aNeighbourhood where houses matter, and calls the services
 * with its context or with the one that as('PETUGAS') gives for a collector. Time comes from
 * moveClock, so it must be set before the call whose hours are being checked. Residents' replies
 * are written straight into their table, after which the reading functions are asked what they
 * make of them.
 */
import { expect, test } from 'vitest'
import { execute, insertRow } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { newId } from '../../../core/ids'
import { putSetting } from '../../../core/settings'
import { saveSyncSettings } from '../../../core/sync-settings'
import { PUBLIC_BASE_SETTING } from '../../../group/resident-links'
import { saveDuesSettings } from '../../../group/settings'
import { runVivovSetup } from '../../../setup/first-setup'
import { aGroup, moveClock } from '../../../testing/group'
import { createArisanGroup, otherGroupLocation, switchGroupLocation } from '../../arisan/arisan-group'
import { setCollectorBlocks } from '../../cashbook/collectors/collectors'
import { loadVivovMembers } from '../../members/members'
import { createMemberFromForm } from '../../members/save-member'
import { requireCampaign } from '../campaigns/campaigns'
import { buildCampaignInvites } from '../campaigns/invitations'
import { campaignProgress } from '../campaigns/progress'
import {
  type AnnouncementDraft,
  closeAnnouncement,
  createAnnouncement,
  duesNotificationLevel,
  listVivovAnnouncements,
  loadAnnouncement,
  quickEmergencyAnnouncement,
  setCollectorEmergency,
} from './announcements'
import { loadAnnouncementDetail } from './answers/announcement-pages'
import { createCondolenceCampaign } from './condolence'
import { announcementGroupText, memberPhone, nextNoReplyMessage } from './follow-up'
import { announcementRecipients, announcementResponses } from './replies'

/**
 * The valid base draft that other cases spread and change. It names no target, which
 * createAnnouncement stores as mode SEMUA.
 */
const flood: AnnouncementDraft = { title: 'Banjir', body: 'Air naik.', level: 'DARURAT' }

/** Houses, of which A-3 is empty, and B-1 with a name and a number. */
async function aNeighbourhood() {
  // Setup makes A-1 to A-10 and the form adds B-1, so there are 11 houses, 10 of them occupied.
  // The tests below count on these numbers.
  const group = await aGroup()
  const { context, db } = group
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }]
  const houses = [{ block: 'A', first: 1, last: 10 }]
  runVivovSetup(context, { address: '', area: '', fees, houses, startMonth: '2025-01' })
  createMemberFromForm(context, { code: 'B-1', name: 'Budi Dwi Santoso', phone: '081234567890' })
  execute(db, "UPDATE vivov_members SET occupancy = 'KOSONG' WHERE code = 'A-3'")
  const idOf = (code: string) => loadVivovMembers(db).find(member => member.code === code)!.id
  // The time is given by the caller and not taken from the clock, so a test can insert replies in
  // another order than they were made.
  const reply = (announcement_id: string, code: string, kind: string, at: string) =>
    insertRow(db, 'vivov_announcement_acks', {
      id: newId(),
      announcement_id,
      member_id: idOf(code),
      kind,
      at,
      created_at: at,
      updated_at: at,
    })
  // Keeps the order of announcementResponses, as that order is itself under test.
  const states = (id: string) =>
    announcementResponses(db, loadAnnouncement(db, id)).map(({ member, state }) => `${member.code} ${state}`)
  return { ...group, idOf, reply, states }
}

// Every row spoils one field of the flood draft, so the message proves which check stopped it. The
// title " <a> " is trimmed and loses its angle brackets, which leaves "a", shorter than the three
// characters required. In the last row the gap {waktu_makam} is reported as "waktu makam", its
// underscore turned into a space.
test.each<[object, string]>([
  [{ level: 'GAWAT' }, 'Pilih tingkat pengumuman'],
  [{ target: { mode: 'RT' } }, 'Pilih penerima'],
  [{ target: { mode: 'BLOK', blocks: [] } }, 'Pilih minimal satu blok'],
  [{ target: { mode: 'GOLONGAN' } }, 'Pilih minimal satu golongan'],
  [{ target: { mode: 'RUMAH' } }, 'Pilih minimal satu rumah'],
  [{ title: ' <a> ' }, 'Judul wajib diisi'],
  [{ body: 'NIK 3201234567890123.' }, '16 angka'],
  [{ body: 'Telah berpulang {nama}, dimakamkan {waktu_makam}.' }, 'yang masih kosong: nama, waktu makam'],
])('an announcement with %j is refused', async (change, message) => {
  const { context, db } = await aGroup()
  expect(() => createAnnouncement(context, { ...flood, ...change })).toThrow(message)
  // The checks come before the insert, so a refused draft leaves no row behind.
  expect(listVivovAnnouncements(db)).toEqual([])
})

test('an announcement shows until its hours are over or it is closed', async () => {
  const { context, db } = await aGroup()
  const active = () => listVivovAnnouncements(db, { activeOnly: true }).map(({ title }) => title)
  moveClock('2025-03-01T10:00:00Z')
  createAnnouncement(context, { title: `<b>${'x'.repeat(100)}`, body: '', level: 'PENTING' })
  // Without its angle brackets the title is "b" and 100 times "x", 101 characters. The cut at 80
  // comes after that, so "b" and 79 times "x" remain.
  const notice = `b${'x'.repeat(79)}`
  // An important announcement is active here, yet only an emergency raises the level to alert.
  expect(duesNotificationLevel(db)).toBe('quiet')
  moveClock('2025-03-01T11:00:00Z')
  const emergency = createAnnouncement(context, flood)
  // The list has the newest first, so the emergency of 11:00 stands before the notice of 10:00.
  expect([active(), duesNotificationLevel(db)]).toEqual([['Banjir', notice], 'alert'])
  // The clock stands still between closing and reading. A closing time equal to now already counts
  // as closed, so the emergency is gone at once.
  closeAnnouncement(context, emergency)
  expect([active(), duesNotificationLevel(db)]).toEqual([[notice], 'quiet'])
  // The notice started on 1 March at 10:00 and lasts 72 hours. One minute before 4 March 10:00 it
  // still shows, one second after it no longer does.
  moveClock('2025-03-04T09:59:00Z')
  expect(active()).toEqual([notice])
  moveClock('2025-03-04T10:00:01Z')
  expect(active()).toEqual([])
  moveClock('2025-03-01T09:00:00Z') // a phone whose clock is behind
  // The start of 10:00 lies ahead of a clock at 09:00. That is checked before closing and end, so
  // the notice counts as not yet begun.
  expect(active()).toEqual([])
})

test('a collector may only raise and end an emergency, and only where the group allows it', async () => {
  const { context, as } = await aGroup()
  const collector = as('PETUGAS')
  const refusal = 'Pengumuman hanya untuk pengurus'
  // A collector has no right to post until the group turns the setting on, not even an emergency.
  expect(() => createAnnouncement(collector, flood)).toThrow(refusal)
  setCollectorEmergency(context, true)
  // With the setting on, one right covers both steps: closing asks for the same level as posting
  // did.
  closeAnnouncement(collector, createAnnouncement(collector, flood))
  const news = { ...flood, level: 'INFO' } as const
  expect(() => createAnnouncement(collector, news)).toThrow(refusal)
  // The manager posts the news, so that step passes. Closing first asks for the right to an
  // emergency, which the collector now has, and then for the right to the announcement's own
  // level, INFO, which he lacks.
  expect(() => closeAnnouncement(collector, createAnnouncement(context, news))).toThrow(refusal)
})

test("what happens now gets the hour of the group's zone, a meeting that of the writer", async () => {
  const { context, db } = await aGroup()
  // 23:30 UTC is 08:30 on the next day in WIT, nine hours ahead. The hour is written with a dot,
  // as 08.30.
  moveClock('2025-03-01T23:30:00Z')
  saveDuesSettings(db, { zone: 'WIT' })
  // The gap {layanan} stays because only the writer knows what failed. Sent like this,
  // createAnnouncement would refuse the text.
  expect(quickEmergencyAnnouncement(context, 'LISTRIK_AIR').body).toBe(
    '{layanan} mati di lingkungan kita mulai 08.30, perkiraan nyala lagi belum diketahui.',
  )
  // A body with {hari} is about a planned day, so {jam} is left open too and the present hour is
  // not filled in.
  expect(quickEmergencyAnnouncement(context, 'RAPAT').body).toContain('hari {hari}, {tanggal} jam {jam} di')
})

test('an empty house is a recipient only when it is named', async () => {
  const { db, idOf } = await aNeighbourhood()
  const codes = (target: AnnouncementDraft['target'] = {}) =>
    announcementRecipients(db, target).map(({ code }) => code)
  // Nine occupied houses in block A and B-1 make ten.
  expect(codes()).toHaveLength(10)
  // The draft's "b" finds block B: letter case makes no difference.
  expect(codes({ mode: 'BLOK', blocks: ['b'] })).toEqual(['B-1'])
  expect(codes({ mode: 'BLOK', blocks: ['A'] })).not.toContain('A-3')
  expect(codes({ mode: 'RUMAH', members: [idOf('A-3')] })).toEqual(['A-3'])
})

test('who needs help stands first, and the last answer counts', async () => {
  const { context, idOf, reply, states } = await aNeighbourhood()
  // A-10 is among them to show that codes sort by number: it must come after A-2 and A-6, where
  // plain text order would put it first.
  const members = ['A-1', 'A-2', 'A-4', 'A-5', 'A-6', 'A-10'].map(idOf)
  const target = { mode: 'RUMAH', members } as const
  const emergency = createAnnouncement(context, { ...flood, target })
  const notice = createAnnouncement(context, { ...flood, level: 'PENTING', target })
  for (const [code, kind, at] of [
    ['A-1', 'AMAN', '10:05'],
    ['A-1', 'BUTUH_BANTUAN', '10:01'],
    ['A-1', 'DIBUKA', '10:06'],
    ['A-4', 'BUTUH_BANTUAN', '10:03'],
    ['A-5', 'BUTUH_BANTUAN', '10:02'],
    ['A-10', 'DIBUKA', '10:02'],
    ['B-1', 'BUTUH_BANTUAN', '10:00'],
  ])
    reply(emergency, code, kind, at)
  reply(notice, 'A-1', 'AMAN', '10:00')
  // A-5 asked for help at 10:02, a minute before A-4, so it leads. A-1 asked at 10:01 but was safe
  // at 10:05, and opening the page at 10:06 doesn't undo that answer. In an emergency, merely
  // opening it leaves A-10 without an answer. B-1 is missing because it is no recipient.
  expect(states(emergency)).toEqual(['A-5 HELP', 'A-4 HELP', 'A-2 NONE', 'A-6 NONE', 'A-10 NONE', 'A-1 SAFE'])
  // Outside an emergency nobody is asked whether he is safe, so the same kind of reply counts as
  // opened, and such houses go last.
  expect(states(notice).slice(-2)).toEqual(['A-10 NONE', 'A-1 OPENED'])
})

test('the houses without an answer are written to one by one, by a collector only in his blocks', async () => {
  const { context, as, idOf, reply } = await aNeighbourhood()
  const [a1, b1] = [idOf('A-1'), idOf('B-1')]
  const id = createAnnouncement(context, {
    ...flood,
    target: { mode: 'RUMAH', members: [a1, idOf('A-2'), b1] },
  })
  reply(id, 'A-2', 'AMAN', '10:00')
  // Nobody typed a name for A-1, so the text greets it as "Bapak/Ibu".
  expect(nextNoReplyMessage(context, id, [])?.text).toMatch(/^Bapak\/Ibu \(A-1\), DARURAT/)
  // A-2 has answered and A-1 is in the list of houses written to, so B-1 is next. Of "Budi Dwi
  // Santoso" the first two words are used. Without sync there is no link, so the text asks for a
  // reply to the message itself.
  expect(nextNoReplyMessage(context, id, [a1])).toEqual({
    memberId: b1,
    phone: memberPhone(context, b1),
    text: 'Budi Dwi (B-1), DARURAT dari RT 05 Griya Melati: Banjir.\nAir naik.\nMohon balas pesan ini bila Anda aman.',
  })
  expect(nextNoReplyMessage(context, id, [a1, b1])).toBeUndefined()
  setCollectorBlocks(context, as('PETUGAS').user.id, ['A'])
  // B-1 still has no answer, but it lies outside the collector's block A.
  expect(nextNoReplyMessage(as('PETUGAS'), id, [a1])).toBeUndefined()
  const callable = loadAnnouncementDetail(as('PETUGAS'), id).replies.filter(({ canCall }) => canCall)
  // A-2 can be called although it has answered: the right depends on the block, not on the state.
  expect(callable.map(({ code }) => code)).toEqual(['A-1', 'A-2'])
})

test("a collector's blocks hold in the arisan's books too", async () => {
  const { context, db, as, ask } = await aNeighbourhood()
  const collector = as('PETUGAS')
  setCollectorBlocks(context, collector.user.id, ['A'])
  // From here the arisan's books are open, so Ani and the announcement belong to them.
  switchGroupLocation(db, createArisanGroup(context, 'Arisan PKK'))
  const ani = createMemberFromForm(context, { name: 'Ani', phone: '081298765432' })
  const id = createAnnouncement(context, flood)
  const { collectors, blocks } = await ask('cashbook', 'collectorBlocks')
  expect([collectors[0].blocks, blocks]).toEqual([['A'], ['A', 'B']])
  // Both ids are read before the first switch, while the arisan's books are open. The results must
  // be the same from either books, because the functions work in those of the announcement.
  for (const books of [requireStoreLocationId(db), otherGroupLocation(db)!.id]) {
    switchGroupLocation(db, books)
    expect(nextNoReplyMessage(context, id, [])?.phone).toBe('081298765432')
    // Ani was given no block, so a collector who is limited to block A doesn't serve her.
    expect(nextNoReplyMessage(collector, id, [])).toBeUndefined()
    expect(loadAnnouncementDetail(collector, id).replies).toMatchObject([{ canCall: false }])
    expect(() => memberPhone(collector, ani)).toThrow('Rumah ini di luar blok tugas Anda')
  }
})

test('only where residents have their pages does a text send them there', async () => {
  const { context, db, idOf } = await aNeighbourhood()
  const id = createAnnouncement(context, { ...flood, target: { mode: 'RUMAH', members: [idOf('A-1')] } })
  // The houses have their codes from the start, so the first loop proves that it is missing sync
  // that keeps the link out.
  execute(db, "UPDATE vivov_members SET track_code = 'x'")
  const texts = () => [
    quickEmergencyAnnouncement(context, 'BANJIR').body,
    announcementGroupText(context, loadAnnouncement(db, id)),
    nextNoReplyMessage(context, id, [])?.text,
  ]
  for (const text of texts()) expect(text).not.toMatch(/Tekan|tautan/)
  saveSyncSettings(db, { enabled: true })
  putSetting(db, PUBLIC_BASE_SETTING, { baseUrl: 'https://warga.example' }, '')
  // The quotation mark is optional because the three texts word the request differently.
  for (const text of texts()) expect(text).toMatch(/Tekan "?Saya aman/)
  closeAnnouncement(context, id)
  expect(announcementGroupText(context, loadAnnouncement(db, id))).toBe(
    'DARURAT sudah selesai di RT 05 Griya Melati: Banjir',
  )
})

test('a death notice leads to a voluntary collection for two weeks, which the family is not asked for', async () => {
  const { context, db } = await aNeighbourhood()
  // In the group's zone it is already 2 March, so two weeks later is the 16th and not the 15th.
  moveClock('2025-03-01T18:00:00Z')
  // Extra spaces in the name collapse to one. The house is only trimmed, so the purpose shows "a2"
  // as typed, while the search for the member reads it as A-2.
  const id = createCondolenceCampaign(context, ' Pak   Harun ', ' a2 ')
  expect(requireCampaign(db, id)).toMatchObject({
    name: 'Santunan duka keluarga Pak Harun',
    purpose: 'Santunan untuk keluarga Pak Harun (a2)',
    mandatory: false,
    dueOn: '2025-03-16',
  })
  const asked = (campaignId: string) => ({
    codes: buildCampaignInvites(context, campaignId).map(({ code }) => code),
    count: campaignProgress(context, requireCampaign(db, campaignId)).base,
  })
  const everybody = asked(createCondolenceCampaign(context, 'Pak Harun'))
  // Unlike an announcement, the collection counts the empty A-3 as well: ten houses in A and B-1.
  expect(everybody.count).toBe(11)
  expect(asked(id)).toEqual({ codes: everybody.codes.filter(code => code !== 'A-2'), count: 10 })
  expect(() => createCondolenceCampaign(context, ' ')).toThrow('Nama wajib diisi')
})
