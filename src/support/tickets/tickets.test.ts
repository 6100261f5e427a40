/*
 * Follows problem reports and their replies from an officer's request through the phone's queue to
 * a simulated server and back into the cache. The tests break the connection or spoil one request
 * at a chosen step, then check both sides: what the officer sees and what the server was asked or
 * holds. Some call the queue and the fetch directly, to control each run; the others go through
 * the same requests as the screens. Who is signed in decides which tickets are visible, so tests
 * change the session on the way.
 */
import { expect, test } from 'vitest'
import { getMeta } from '../../core/settings'
import { connect } from '../../testing/connected'
import { aGroup } from '../../testing/group'
import { Refusal } from '../../testing/server/routes'
import { flushSupportTicketQueue } from './queue'
import { fetchSupportTickets, refreshSupportTicketReplies } from './replies'
import { readSupportQueue } from './stores'
import type { ProblemReport } from './writing'

/**
 * Adds a server and two shortcuts to a group: report submits a complete report unless a test
 * changes a field, and statuses lists what the officer now signed in may see, in the order of the
 * list.
 */
async function aReporter() {
  const group = await aGroup()
  const server = connect(group)
  const report = (changes: Partial<ProblemReport> = {}) =>
    group.ask('support', 'submit', {
      category: 'SYNC',
      text: 'Data tidak sampai',
      whatsapp: '0812',
      pictures: [],
      ...changes,
    })
  const statuses = async () => (await group.ask('support', 'tickets')).tickets.map(({ status }) => status)
  return { ...group, server, report, statuses }
}

test('a report written offline arrives once, picture by picture, however often the way breaks', async () => {
  const { env, files, server, report, statuses } = await aReporter()
  server.off = true
  const { number } = await report({ pictures: [new Uint8Array([1]), new Uint8Array([2])] })
  expect([number, await statuses()]).toEqual([undefined, ['PENDING']])

  server.off = false
  // The post fails without an answer, so the entry isn't marked as sent and the next run posts the
  // same body again under the same client id.
  server.spoil('tickets', 'drop')
  expect(await flushSupportTicketQueue(env)).toBe(0)
  const [, second] = readSupportQueue(env.db)[0].files
  // This run gets the body and the first picture through and stops at the second. Progress is
  // saved after each step, so only the second file is left on the phone.
  server.spoil(second, new Refusal(503, 'BUSY', 'sibuk'))
  expect(await flushSupportTicketQueue(env)).toBe(0)
  expect(files.list('support/').map(({ path }) => path)).toEqual([`support/${second}.jpg`])

  // Clearing the calls shows what the last run sends: the remaining picture alone, neither the
  // body nor the first picture again.
  server.calls.length = 0
  expect(await flushSupportTicketQueue(env)).toBe(1)
  expect(server.calls).toEqual([expect.stringMatching(`^PUT .*/${second}$`)])
  expect([await statuses(), files.list('support/')]).toEqual([['RECEIVED'], []])
  // One ticket, although its body was posted more than once, and with both pictures.
  expect(server.support.tickets).toMatchObject([
    { messages: [{ attachments: [{ uploaded: true }, { uploaded: true }] }] },
  ])
})

// Length is counted after trimming: the second text is 14 characters long with its blanks, but
// only 9 without them. The third is one character over the limit of 2,000.
test.each<[Partial<ProblemReport>, string]>([
  [{ category: undefined, text: '' }, 'Pilih jenis kendala dulu.'],
  [{ text: '  123456789   ' }, 'Ceritakan sedikit lebih panjang'],
  [{ text: '🙂'.repeat(2001) }, 'Cerita terlalu panjang (paling banyak 2.000 huruf).'],
  [{ whatsapp: ' ' }, 'Isi nomor WhatsApp'],
])('an incomplete report is not queued: %#', async (changes, message) => {
  const { report, statuses } = await aReporter()
  await expect(report(changes)).rejects.toThrow(message)
  expect(await statuses()).toEqual([])
})

test('a refusal takes the report back with its pictures; without a server nothing is queued', async () => {
  const { env, files, server, report, statuses } = await aReporter()
  // For a new report a 429 is final, while for a reply it would only mean waiting. The officer is
  // told at once, so neither the entry nor its picture may stay behind. The phone shows its own
  // text for this code, not the server's.
  server.spoil('tickets', new Refusal(429, 'TOO_MANY_TICKETS', ''))
  await expect(report({ pictures: [new Uint8Array([1])] })).rejects.toThrow('Terlalu banyak laporan hari ini')
  Object.assign(env.apiAccess, { baseAddress: '' })
  await expect(report()).rejects.toMatchObject({ code: 'NO_SERVER' })
  expect([await statuses(), files.list('support/')]).toEqual([[], []])
})

test('an expired token is renewed, and loses no report', async () => {
  const { ask, server, report } = await aReporter()
  await ask('sync', 'switchOn')
  await ask('sync', 'now')
  // The request is repeated with a renewed token within the same submit, so the officer gets a
  // number straight away.
  server.devices.expireTokens()
  expect((await report({ whatsapp: '' })).number).toMatch(/^TK-/)
})

test('a reply that came before a newer ticket of our own is fetched, and unread until it is opened', async () => {
  const { env, db, ask, server, report } = await aReporter()
  // With no ticket, no queued entry, no install key and no token there is nothing to ask about, so
  // even a forced fetch makes no request.
  expect(await fetchSupportTickets(env, true)).toEqual([])
  expect(server.calls).toEqual([])
  const number = (await report()).number!
  await fetchSupportTickets(env, true)
  server.support.reply(number, 'Coba nyalakan ulang')
  // This newer ticket enters the cache after the team's reply. If the next fetch asked for changes
  // since its time, the reply would be missed; the time comes from the last fetched list instead.
  await report()

  // Unforced, and within fifteen minutes of the last fetch, so the server isn't asked and the
  // reply stays unknown.
  await refreshSupportTicketReplies(env, false)
  expect((await ask('support', 'news')).reply).toBeUndefined()
  await refreshSupportTicketReplies(env, true)
  expect((await ask('support', 'news')).reply?.number).toBe(number)
  // The newest ticket comes first, so the one with the reply is second.
  expect((await ask('support', 'tickets')).tickets).toMatchObject([
    { isUnread: false },
    { number, isUnread: true },
  ])
  await ask('support', 'markSeen', number)
  expect((await ask('support', 'tickets')).tickets).toMatchObject([{ isUnread: false }, { isUnread: false }])
  expect((await ask('support', 'news')).reply).toBeUndefined()
  // The key belongs to the device's own storage; in the database it would travel with a backup.
  expect(getMeta(db, 'support_install_key')).toBeUndefined()
})

test('a conversation goes on offline, is closed and opened again, and is only for whom it concerns', async () => {
  const { env, ask, as, server, report, statuses, context } = await aReporter()
  env.session = as('CASHIER').user
  const number = (await report()).number!
  server.off = true
  // A reply can wait in the queue, and shows at once as the second message, trimmed. Closing a
  // ticket can't wait and fails without a server.
  await ask('support', 'reply', number, ' Masih begitu ')
  expect((await ask('support', 'ticket', number))?.messages[1]).toMatchObject({
    text: 'Masih begitu',
    pending: true,
  })
  await expect(ask('support', 'changeState', number, 'close')).rejects.toMatchObject({
    code: 'SERVER_UNREACHABLE',
  })
  server.off = false
  await ask('support', 'reload')
  await ask('support', 'changeState', number, 'close')
  // Exactly two messages: the reply that has been sent now comes from the cache and isn't shown a
  // second time from the queue.
  expect(await ask('support', 'ticket', number)).toMatchObject({
    status: 'DONE',
    canReopen: true,
    messages: [{}, { pending: false }],
  })

  // Another officer and nobody at all are treated alike: the ticket isn't listed, and changing it
  // answers as if it didn't exist.
  for (const other of [as('PETUGAS').user, undefined]) {
    env.session = other
    expect(await statuses()).toEqual([])
    await expect(ask('support', 'changeState', number, 'reopen')).rejects.toMatchObject({ code: 'NOT_FOUND' })
  }
  // This user may manage settings and therefore sees the cashier's ticket and can open it again.
  env.session = context.user
  await ask('support', 'changeState', number, 'reopen')
  expect(await statuses()).toEqual(['RECEIVED'])
})

test('a reply that waited and is then refused says so, and is not sent again', async () => {
  const { ask, server, report } = await aReporter()
  const number = (await report()).number!
  server.off = true
  await ask('support', 'reply', number, 'Masih begitu')
  server.off = false
  server.spoil('messages', new Refusal(409, 'CLOSED', 'Tiket sudah ditutup.'))
  await ask('support', 'reload')
  // The refusal was for one request only, so a second sending would succeed and the error would be
  // gone. That it remains shows that a refused entry is skipped.
  await ask('support', 'reload')
  expect((await ask('support', 'ticket', number))?.messages).toMatchObject([
    {},
    { text: 'Masih begitu', error: 'Tiket sudah ditutup.' },
  ])
})
