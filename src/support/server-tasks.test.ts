/*
 * Runs the phone's background jobs for the maker's server against a simulated one: the device
 * report, the WhatsApp relay and the push token, with the rules for what diagnostics may carry.
 * Tests that need a server start from a phone that has switched sync on and synced once, then
 * spoil a single request or cut the network and look at what the server received and what the
 * phone kept. Waiting is simulated by moving the app clock, so the order of the time steps within
 * a test matters.
 */
import { expect, test } from 'vitest'
import { recordAppError } from '../app/error-log'
import { serverToken } from '../core/api-client'
import { insertRow, queryAll } from '../core/database'
import { saveSyncSettings } from '../core/sync-settings'
import { appClock, nowIso, setAppClock } from '../core/time'
import { supportChatLink } from '../shared/support-texts'
import { connect } from '../testing/connected'
import { aGroup } from '../testing/group'
import { Refusal } from '../testing/server/routes'
import { isDeviceReportDue, readTelemetrySettings, sendDeviceReport } from './device-report'
import { sanitizeDiagnostics } from './diagnostics'
import { runWhatsAppRelayJob } from './relay'

async function aConnectedPhone() {
  const group = await aGroup()
  const server = connect(group)
  await group.ask('sync', 'switchOn')
  await group.ask('sync', 'now')
  return { ...group, server }
}

function passSeconds(seconds: number): void {
  // Worked out before the clock is replaced: inside the new clock, appClock() would call itself
  // without end. From here on time stands still until the next call.
  const then = new Date(appClock().getTime() + seconds * 1000)
  setAppClock(() => then)
}

test('a device report that is refused loses no error, and one that arrives takes fifty', async () => {
  const { env, db, server } = await aConnectedPhone()
  // Each message has a different length, so the log holds seventy separate errors instead of one
  // that is counted seventy times.
  for (let n = 1; n <= 70; n++) recordAppError(env.errorLog, `fault ${'x'.repeat(n)}`, undefined, 'worker')
  server.spoil('report', new Refusal(400, 'NO', 'y'.repeat(400)))
  await sendDeviceReport(env)
  // The refusal's text of 400 letters is kept cut to 300, all seventy errors still wait, and the
  // report stays due.
  expect([
    env.errorLog.pending.size,
    readTelemetrySettings(db).lastError?.length,
    isDeviceReportDue(db),
  ]).toEqual([70, 300, true])
  // The second attempt also has to get past an expired token. It takes 50 of the 70 errors, which
  // leaves 20 for a later report.
  server.devices.expireTokens()
  await sendDeviceReport(env)
  expect(server.services.reports).toMatchObject([
    { errors: { length: 50 }, health: { syncEnabled: true, deviceCode: 'A1' } },
  ])
  expect(env.errorLog.pending.size).toBe(20)
  // Fourteen minutes after a report that arrived is too early; one more minute makes the fifteen
  // at which the next is due.
  passSeconds(14 * 60)
  expect(isDeviceReportDue(db)).toBe(false)
  passSeconds(60)
  expect(isDeviceReportDue(db)).toBe(true)
})

test.each([
  ['device report', sendDeviceReport],
  ['relay', runWhatsAppRelayJob],
])(
  'under a backup from before the books were shared, the %s leaves the phone its credential',
  async (_, job) => {
    const { env, db } = await aConnectedPhone()
    // A copy, because a job that changed the record in place would otherwise change the expected
    // value with it.
    const before = { ...env.apiAccess.credential.record }
    saveSyncSettings(db, { group: null, enabled: false, deviceId: null, deviceCode: null })
    await job(env)
    expect(env.apiAccess.credential.record).toEqual(before)
  },
)

test('what leaves the phone as diagnostics names no payer, number or token', async () => {
  const { env, ask, server } = await aConnectedPhone()
  const token = serverToken(env.apiAccess)!
  // A phone number, a quoted name and the live token in one text, which then goes both into the
  // error log and into the last sync error.
  const message = `Nomor 0812-3456-7890 dipakai "Budiman", Bearer ${token}`
  recordAppError(env.errorLog, message, undefined, 'worker')
  saveSyncSettings(env.db, { lastError: { code: 'SYNC_FAILED', message } })
  const diagnosticsOf = { lastScreen: 'help', locale: 'id_ID' }
  await ask('support', 'submit', {
    category: 'X',
    text: 'Tolong dilihat',
    whatsapp: '',
    pictures: [],
    diagnosticsOf,
  })
  await sendDeviceReport(env)
  const [{ diag, category }] = server.support.tickets
  expect([category, diag]).toMatchObject([
    'OTHER',
    { lastScreen: 'help', sync: { enabled: true }, errors: [{ count: 1 }] },
  ])
  // The three ways out are searched together: the ticket's diagnostics, the device report and the
  // report form. Looking for 3456, the middle of the number, also catches a number that is only
  // partly masked.
  const sent = JSON.stringify([
    diag,
    server.services.reports,
    await ask('support', 'reportForm', diagnosticsOf),
  ])
  for (const secret of ['Budiman', 'Sari', 'Melati', '3456', token]) expect(sent).not.toContain(secret)
})

test('only named fields of the right kind pass as diagnostics', () => {
  const raw = {
    name: 'Budi',
    appVersion: '1.0 beta',
    model: ` ${'🙂'.repeat(100)}`,
    dbSizeBytes: -1,
    sync: { enabled: false, lastError: '', phone: '0812' },
    errors: [{ hash: 'a b', message: 'dropped' }, { hash: 'ab', stack: 'at' }, null],
  }
  // The model is trimmed and cut to 80 whole characters, although each emoji takes two UTF-16
  // units. An error with a malformed hash goes entirely, while a good one loses only its unknown
  // field.
  expect(sanitizeDiagnostics(raw)).toEqual({
    model: '🙂'.repeat(80),
    sync: { enabled: false },
    errors: [{ hash: 'ab' }],
  })
  // encodeURIComponent alone leaves brackets, exclamation marks and apostrophes as they are; the
  // link must have them encoded too.
  expect(supportChatLink("Halo, (é)!'~")).toMatch(/\?text=Halo%2C%20%28%C3%A9%29%21%27~$/)
})

test('the push token is told once for each officer, and withdrawn once', async () => {
  const { env, ask, as, server, context } = await aConnectedPhone()
  const twice = async () => {
    for (const _ of [1, 2]) await ask('support', 'registerPush', 'subscription')
  }
  // The first attempt fails, so the token has to be told again; the four calls of this officer
  // still leave one entry.
  server.spoil('push-token', new Refusal(500, 'DOWN', 'mati'))
  await twice()
  await twice()
  // The same subscription under another officer is news to the server, which keeps the user and
  // roles with it.
  env.session = as('GUDANG').user
  await twice()
  env.session = context.user
  await ask('sync', 'switchOff')
  await twice()
  expect(server.services.pushTokens).toEqual([
    { token: 'subscription', cashier: true, userId: context.user.id, roles: ['OWNER'] },
    { token: 'subscription', cashier: false, userId: as('GUDANG').user.id, roles: ['GUDANG'] },
    { token: '' },
  ])
})

test('a relayed message is tried five times with growing pauses; hours without a network are no tries', async () => {
  const { env, db, server } = await aConnectedPhone()
  const { relay, messages } = server.services
  Object.assign(relay, { enabled: true, status: 'RETRY' })
  await runWhatsAppRelayJob(env)
  const queue = (id: string) =>
    insertRow(db, 'outgoing_messages', {
      id,
      channel: 'WHATSAPP_CLOUD',
      to: '0812',
      body: 'Halo',
      created_at: nowIso(),
      updated_at: nowIso(),
    })
  // Moves the clock, runs the job once and gives the total of messages the server has received so
  // far, over both queued messages.
  const triesAfter = async (seconds: number) => {
    passSeconds(seconds)
    await runWhatsAppRelayJob(env)
    return messages.length
  }
  queue('bill: 1')
  // Five runs an hour apart without a network. The count of 1 after it returns shows that they
  // used up none of the five tries.
  server.off = true
  for (let hour = 0; hour < 5; hour++) await triesAfter(3600)
  server.off = false
  expect(await triesAfter(0)).toBe(1)
  // One second before a pause ends nothing is sent, and at its end the next try goes out. For the
  // first pause that is 1 message after 29 seconds and 2 after 30; for the last, 4 after 1799 and
  // 5 after 1800.
  for (const [tries, pause] of [30, 120, 600, 1800].entries())
    expect([await triesAfter(pause - 1), await triesAfter(1)]).toEqual([tries + 1, tries + 2])

  queue('next')
  server.spoil('send', new Refusal(403, 'WHATSAPP_DISABLED', 'mati'))
  relay.status = 'SENT'
  // The refused request isn't among the received messages, so the count stays at 5, also 15
  // seconds later. Seven hours on it is 6: the second message went out, and the first wasn't tried
  // a sixth time.
  expect([await triesAfter(0), await triesAfter(15), await triesAfter(7 * 3600)]).toEqual([5, 5, 6])
  expect(queryAll(db, 'SELECT status, error FROM outgoing_messages')).toEqual([
    { status: 'FAILED', error: '#5 gagal' },
    { status: 'SENT', error: null },
  ])
})
