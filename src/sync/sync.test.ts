/*
 * Runs whole phones against a test server and checks that their books end up equal. Most tests
 * start from aGroup and twoPhones, change rows on one or both sides, and let run or together carry
 * them across; sharedRows then compares the databases. Trouble is made at the server: spoil
 * damages an answer, the before hook slips work in between calls, off cuts the connection, and
 * passTime and moveClock move the time. Because hooks and clock outlast a single call, a test that
 * sets a hook for one stretch clears it before going on.
 */
import { expect, test, vi } from 'vitest'
import { upgradeRoles } from '../access/role-upgrades'
import { copyErrorEntries } from '../app/error-log'
import { issueReadyInvoices } from '../billing/issue-invoices'
import { generateDueDuesInvoices } from '../billing/schedules/schedule-runs'
import { recordExpense } from '../cash/expenses'
import { execute, inTransaction, queryAll, queryOne, reviseRow } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { getSetting, putMeta } from '../core/settings'
import { loadSyncSettings, pendingOutboxCount } from '../core/sync-settings'
import { createCustomer } from '../customers/customers'
import { payMemberInvoices } from '../dues/bills/pay-member-invoices'
import { billWaText } from '../dues/bills/whatsapp/bill-texts'
import { recordOtherIncome } from '../dues/cashbook/other-income'
import { computeVivovBalances } from '../dues/ledger/balances'
import { listActiveFunds } from '../dues/ledger/funds'
import { createMemberFromForm } from '../dues/members/save-member'
import { addTransferAccount, savePaymentSettings, saveQrisImage } from '../group/payment-settings'
import { publicLinkBase } from '../group/resident-links'
import { loadDuesSettings } from '../group/settings'
import { runVivovSetup } from '../setup/first-setup'
import { firstScreen } from '../shell/first-screen'
import { MAIN_DATABASE } from '../shell/start-up'
import { connect, sharedRows, together, twoPhones } from '../testing/connected'
import { aGroup, aPhone, moveClock, PIN } from '../testing/group'
import { Refusal } from '../testing/server/routes'
import { claimHolderName, withRecordClaim } from './claims'
import { fetchCredential } from './credential'
import { continueJoin } from './join'
import { adoptExtraColumns } from './pages/extras'
import { syncQrisImage } from './qris-image'
import { syncNow } from './run'
import { runContactsPushJob } from './small-jobs'

type Phone = Awaited<ReturnType<typeof aPhone>>

/**
 * A failed exchange does not reject here; it shows as lastError in the settings that come back, so
 * the tests read the outcome from there.
 */
const run = async ({ env }: Phone) => (await syncNow(env.syncService)).settings

/** Two rows each: the customer, and its line in the audit log. */
const addCustomers = (context: ServiceContext, name: string, count = 1) =>
  inTransaction(context.db, () => {
    // One transaction around the loop makes the customers a single act. With count 300 this puts
    // 600 rows in the outbox, enough for more than one page.
    for (let n = 0; n < count; n++) createCustomer(context, { name, phone: null })
  })

const countOf = ({ db }: Phone, name: string) =>
  queryOne(db, 'SELECT count(*) AS n FROM customers WHERE name = ?', [name])!.n

// Follows a first group from setup to a second phone that collects money. The old settings and the
// withdrawn permission are prepared before switchOn, because that is the moment at which each row
// is queued and the transfer accounts are shared.
test('a phone that joins has the whole group, and works under a code of its own', async () => {
  const a = await aGroup()
  const houses = [{ block: 'A', first: 1, last: 80 }]
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }]
  runVivovSetup(a.context, { address: '', area: '', fees, houses, startMonth: '2025-01' })
  const [bill] = issueReadyInvoices(a.context, generateDueDuesInvoices(a.context))
  // As a version did that knew nothing of other phones.
  addTransferAccount(a.context, { bank: 'BRI', number: '123', holder: 'Sari' })
  // Takes the accounts out of the settings row, as if it had been written without them. The
  // message on the second phone can then name BRI 123 only if switching on has shared them again.
  execute(
    a.db,
    "UPDATE settings SET value_json = json_remove(value_json, '$.transferAccounts') WHERE key = 'vivov'",
  )
  // The second phone runs upgradeRoles before the comparison. If that gave the supervisor this
  // permission back, the two role tables would differ.
  const withdrawn = `UPDATE roles SET permissions_json = replace(permissions_json, ',"commissions.manage"', '')`
  execute(a.db, `${withdrawn} WHERE system_role = 'SUPERVISOR'`)
  const server = connect(a)
  await a.ask('sync', 'switchOn')
  await together(a)
  const code = await a.ask('sync', 'joinCode')

  const b = await aPhone()
  connect(b, server)
  // Typed with a space in the middle, the way the dialog shows it, so this also covers the
  // cleaning of the code.
  await b.ask('sync', 'join', `${code.slice(0, 4)} ${code.slice(4)}`)
  // The join action returns before the books are there. Waiting for the running download keeps the
  // comparison from seeing a half-filled database.
  await b.env.syncService.running
  upgradeRoles(b.db)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
  const settings = server.log.versions().filter(({ table }) => table === 'settings')
  // These settings belong to a single phone and must not be in the server's log, not even as a
  // version that others would ignore.
  expect(settings.filter(({ id }) => id === 'sync' || id === 'payments')).toEqual([])

  expect(firstScreen(b.env)).toBe('signIn')
  await b.ask('access', 'signIn', 'sari', PIN)
  const context = { ...a.context, db: b.db, user: b.env.session! }
  expect(billWaText(context, bill)).toContain('Transfer ke BRI 123 a.n. Sari.')
  const [paid] = payMemberInvoices(context, { invoiceIds: [bill], amount: 50_000, method: 'CASH', key: 'k' })
  // A2 is the code of the second phone. It is part of the number, so both phones can start at 0001
  // on the same day without giving the same one.
  expect(paid.paymentNumber).toBe('KWT-A2-20250110-0001')

  const c = await aPhone()
  connect(c, server)
  // The code was used up by the second phone, so a third one is refused. The line after it checks
  // the other side: a phone that already has a group cannot join again.
  await expect(c.ask('sync', 'join', code)).rejects.toMatchObject({ code: 'CODE_INVALID' })
  await expect(b.ask('sync', 'join', code)).rejects.toThrow('HP ini sudah punya kelompok.')
})

// The 300 customers make over 600 versions, more than one page. Each phone is stopped after the
// first page; one then continues and must end up equal, the other cancels and must end up empty.
test('a join that is cut off goes on from its page, and one that is cancelled leaves nothing', async () => {
  const a = await aGroup()
  addCustomers(a.context, 'Ani', 300)
  const { server } = await twoPhones(a)
  async function halfJoined() {
    const phone = await aPhone()
    connect(phone, server)
    const code = await a.ask('sync', 'joinCode')
    server.spoil('/pull', 'cut')
    await phone.ask('sync', 'join', code)
    await phone.env.syncService.running
    // Lets the first page through, since the cursor is still 0 then, and drops the next pull. That
    // leaves the phone at cursor 500 with the rest of the log ahead of it.
    server.before = () => loadSyncSettings(phone.db).cursor > 0 && server.spoil('/pull', 'drop')
    await continueJoin(phone.env.syncService)
    server.before = undefined
    expect(await phone.ask('sync', 'joinProgress')).toMatchObject({
      joining: true,
      cursor: 500,
      last: server.log.versions().length,
    })
    expect(firstScreen(phone.env)).toBe('welcome')
    return phone
  }
  const b = await halfJoined()
  await continueJoin(b.env.syncService)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))

  const c = await halfJoined()
  let cancelled: Promise<void> | undefined
  // The hook runs for each call, but the assignment happens only while cancelled is still
  // undefined, so the cancelling is asked for once.
  server.before = () => (cancelled ??= c.ask('sync', 'cancelJoin')) // the page is on its way just then
  await continueJoin(c.env.syncService)
  await cancelled
  // Leaves time for a page that was under way to be written after all. Checked at once, a late
  // write would go unnoticed.
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(Object.values(sharedRows(c.db)).flat()).toEqual([])
  // The settings and the credential must be gone too; rows alone would not show that the phone is
  // free to start over.
  expect([getSetting(c.db, 'sync'), c.env.apiAccess.credential.record]).toEqual([undefined, {}])
  expect(await c.ask('sync', 'joinProgress')).toMatchObject({ joining: false })
})

// Each case damages one answer after the server has received the call. The phone cannot know
// whether its rows arrived, so it must repeat them in a way that the server recognises.
test.each([
  ['the answer to a push is lost', '/push', 'drop', 'SERVER_UNREACHABLE'],
  ['the answer to a push is cut in half', '/push', 'cut', 'SYNC_REPLY'],
  ['a pull is cut in half', '/pull', 'cut', 'SYNC_REPLY'],
] as const)('%s: the next run completes, and nothing comes twice', async (_, path, mishap, code) => {
  const { a, b, server } = await twoPhones(await aGroup())
  const before = server.log.versions().length
  addCustomers(a.context, 'Ani', 300)
  server.spoil(path, mishap)
  expect((await run(a)).lastError?.code).toBe(code)
  // Both go on meanwhile: a batch that came again under a new mark would take this back.
  await run(b)
  // Renames the oldest Ani from the second phone. A repeated batch that counted as new would put
  // the old name back over this one.
  execute(
    b.db,
    "UPDATE customers SET name = 'Ani S.' WHERE rowid = (SELECT min(rowid) FROM customers WHERE name = 'Ani')",
  )
  await run(b)
  await together(a, b)
  expect([countOf(a, 'Ani'), countOf(a, 'Ani S.')]).toEqual([299, 1])
  // 300 customers with their audit lines are 600 versions, and the rename adds 1. It is done in
  // plain SQL, so it has no audit line. A batch stored twice would push the count above 601.
  expect(server.log.versions()).toHaveLength(before + 601)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})

// Ani comes before Budi in the same page. The page has to be undone as a whole, so Ani must be
// missing as well, and the cursor must stand where it stood.
test('a page that breaks off in the middle leaves neither rows nor cursor, and the outbox open', async () => {
  const { a, b } = await twoPhones(await aGroup())
  for (const name of ['Ani', 'Budi']) addCustomers(a.context, name)
  await run(a)
  const { cursor } = loadSyncSettings(b.db)
  // SQLite raises an error on the malformed JSON, so the insert of Budi fails in the middle of the
  // page. As a temporary trigger it lives only in this connection.
  execute(
    b.db,
    "CREATE TEMP TRIGGER ends BEFORE INSERT ON customers WHEN NEW.name = 'Budi' BEGIN SELECT json('{'); END",
  )
  expect(await run(b)).toMatchObject({ cursor, lastError: { code: 'SYNC_FAILED' } })
  addCustomers(b.context, 'Citra')
  // The 2 are Citra and her audit line. They show that local writes are still queued after the
  // failed page; otherwise they would never leave this phone.
  expect([countOf(b, 'Ani'), pendingOutboxCount(b.db)]).toEqual([0, 2])
  execute(b.db, 'DROP TRIGGER ends')
  await together(a, b)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})

// Before the calls of the slow phone, the other one adds a customer and completes a run of its
// own. The slow phone must still get its rows out within a single run.
test('a slow phone gets its turn, however quick another is', async () => {
  const { a, b, server } = await twoPhones(await aGroup())
  addCustomers(b.context, 'Budi')
  let pushes = 0
  server.before = async () => {
    // The calls of the quick phone pass through the same hook. Without this return each of them
    // would start another run inside the one that is going on.
    if (a.env.syncService.running) return
    addCustomers(a.context, 'Ani')
    pushes++
    expect((await run(a)).lastError).toBeNull()
  }
  await run(b)
  server.before = undefined
  expect(pendingOutboxCount(b.db)).toBe(0)
  await run(a)
  await run(b)
  expect([countOf(a, 'Budi'), countOf(b, 'Ani')]).toEqual([1, pushes])
})

// The answer to the push is lost, so the second phone never hands back its turn. Until 60 seconds
// have passed, the first phone can neither send its 2 rows nor receive the request that the server
// wrote itself.
test('a phone that vanishes with the turn holds the others and the residents back for a minute', async () => {
  const { a, b, server } = await twoPhones(await aGroup())
  addCustomers(a.context, 'Ani')
  await run(a)
  addCustomers(b.context, 'Budi')
  server.spoil('/push', 'drop')
  await run(b)
  addCustomers(a.context, 'Ani')
  server.log.write('vivov_link_requests', {
    id: 'r',
    kind: 'BUKTI',
    at: 'now',
    created_at: 'now',
    updated_at: 'now',
  })
  // The elements are evaluated in order, so the requests are counted after the run has finished,
  // not before.
  const state = async () => [
    (await syncNow(a.env.syncService)).pending,
    sharedRows(a.db).vivov_link_requests.length,
  ]
  expect(await state()).toEqual([2, 0])
  server.passTime(60)
  expect(await state()).toEqual([0, 1])
})

// Both phones make the same edit, so the second has nothing new to add. If it kept the turn, the
// first phone's next 2 rows would still be waiting at the end.
test('a phone whose changes turn out to be there already gives the turn back at once', async () => {
  const { a, b } = await twoPhones(await aGroup())
  for (const { db } of [a, b]) reviseRow(db, 'users', a.context.user.id, { name: 'Bu Sari' })
  await run(a)
  await run(b)
  addCustomers(a.context, 'Ani')
  expect((await syncNow(a.env.syncService)).pending).toBe(0)
})

// An unknown column and an unknown table are treated differently: the column is kept beside its
// row and sent along again, the table is counted as skipped. Later rows that must not be applied
// may not stop the valid one that comes after them.
test('what a newer program wrote is kept, and what may not travel is refused', async () => {
  const { a, b, server } = await twoPhones(await aGroup())
  const id = createMemberFromForm(a.context, { code: 'C-5' })
  await together(a, b)
  const member = queryOne(a.db, 'SELECT * FROM vivov_members')!
  server.log.write('vivov_members', { ...member, pet: 'kucing' })
  server.log.write('vivov_polls', { id: 'poll' })
  expect((await run(b)).lastSkipped).toBe(1)
  reviseRow(b.db, 'vivov_members', id, { note: 'pagar hijau' })
  await run(b)
  // The second phone changed only the note and has no column for pet. That pet is still in the
  // version it sent shows that an older program does not wipe what a newer one wrote.
  expect(server.log.versions().at(-1)!.row).toMatchObject({ note: 'pagar hijau', pet: 'kucing' })

  server.log.write('settings', { key: 'sync', value_json: '{}', updated_at: 'now' })
  server.log.write('counters', { key: 'c', value: 1 })
  server.log.write('units', { id: 'no name' })
  server.log.write('vivov_members', { ...member, note: 'pagar biru' })
  // Had the settings row named sync been applied, its empty object would have replaced this
  // phone's own settings; enabled is still true, so it was not.
  expect(await run(b)).toMatchObject({ enabled: true, lastSkipped: 3 })
  expect(queryAll(b.db, 'SELECT note FROM vivov_members')).toEqual([{ note: 'pagar biru' }])
  // The member was read before pet was added, so the last version has no such column, and its
  // extras are gone. What remains is the unit that came without a name.
  expect(queryAll(b.db, 'SELECT row_id FROM sync_row_extras')).toEqual([{ row_id: 'no name' }])
})

// Covers two ways of catching up after an update: columns that were set aside move into the table
// once it has them, and a whole table can be fetched again although the cursor is already past its
// rows.
test('an update of the program takes in the columns and fetches the tables that it brings', async () => {
  const { a, b } = await twoPhones(await aGroup())
  addCustomers(a.context, 'Ani')
  await together(a, b)
  const extras = JSON.stringify({ columns: { phone: '0812', pet: 'kucing' } })
  execute(b.db, "INSERT INTO sync_row_extras VALUES ('users', ?, ?)", [a.context.user.id, extras])
  adoptExtraColumns(b.db)
  // One user and one row of extras give a single joined row. The phone number has moved into the
  // table, while pet, which still has no column, stays behind.
  expect(queryAll(b.db, 'SELECT phone, data_json FROM users, sync_row_extras')).toEqual([
    { phone: '0812', data_json: '{"columns":{"pet":"kucing"}}' },
  ])
  // Emptying the outbox as well keeps the deletion from being sent, so the customers are missing
  // on this phone alone.
  execute(b.db, 'DELETE FROM customers; DELETE FROM sync_outbox')
  putMeta(b.db, 'repull_tables', 'customers')
  await run(b)
  expect([countOf(b, 'Ani'), queryOne(b.db, 'SELECT phone FROM users')]).toEqual([1, { phone: '0812' }])
})

// One number comes from before the second phone, two from after switching off and two from the
// next day. All five differ only if a phone goes on using its own code while it is off.
test('a phone that is switched off keeps its code: no two phones give one number', async () => {
  const group = await aGroup()
  const record = ({ context }: { context: ServiceContext }) =>
    recordExpense(context, { amount: 5000, category: 'Sabun' }).number
  const numbers = [record(group)]
  const { a, b } = await twoPhones(group)
  const phones = [b, a]
  for (const phone of phones) {
    await phone.ask('sync', 'switchOff')
    numbers.push(record(phone))
  }
  moveClock('2025-01-11')
  numbers.push(...phones.map(record))
  expect(new Set(numbers).size).toBe(5)
})

// Checks the order in which switching on queues the rows. The first phone pulls between the
// batches of the second, and at each of those moments its books must balance and no part may be
// without its whole.
test('a phone that is switched on again hands over whole acts, however many rows wait', async () => {
  const { a, b, server } = await twoPhones(await aGroup())
  const fundId = listActiveFunds(b.db)[1].id
  await b.ask('sync', 'switchOff')
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }]
  const houses = [{ block: 'A', first: 1, last: 3 }]
  runVivovSetup(b.context, { address: '', area: '', fees, houses, startMonth: '2025-01' })
  const bills = generateDueDuesInvoices(b.context)
  // 22 days with 4 entries each make 88 incomes of 1000, which is the 88,000 expected at the end.
  // The different times spread them over many batches.
  for (let day = 10; day <= 31; day++) {
    for (let hour = 10; hour <= 13; hour++) {
      moveClock(`2025-01-${day}T${hour}:00`)
      const income = { requestKey: `${day} ${hour}`, amount: 1000, fundId, kind: 'LAIN', method: 'CASH' }
      recordOtherIncome(b.context, income)
    }
  }
  // Issued after all the incomes, though the bills were drafted before them. The invoices now
  // carry a much later time than their lines, so lines queued by their own time would arrive
  // without an invoice.
  issueReadyInvoices(b.context, bills)
  await b.ask('sync', 'switchOn')
  const parts = [
    ['bill_invoice_lines', 'invoice_id', 'bill_invoices'],
    ['sale_items', 'sale_id', 'sales'],
  ]
  const seen = new Set<number>()
  server.before = async () => {
    if (a.env.syncService.running) return
    await run(a)
    const { total, funds } = computeVivovBalances(a.db)
    // All the income went to this one fund, so its balance must equal the total at each stop. A
    // soft expectation records a difference without throwing inside the hook, which would look
    // like a failed call.
    expect.soft(funds.find(({ id }) => id === fundId)!.balance).toBe(total)
    for (const [part, column, whole] of parts)
      expect
        .soft(queryAll(a.db, `SELECT id FROM ${part} WHERE ${column} NOT IN (SELECT id FROM ${whole})`), part)
        .toEqual([])
    seen.add(total)
  }
  expect((await run(b)).lastError).toBeNull()
  server.before = undefined
  await run(a)
  // More than two different totals prove that the first phone really looked in between batches; if
  // all came at once, the checks above would show little.
  expect([seen.size > 2, computeVivovBalances(a.db).total]).toEqual([true, 88_000])
})

// Ani is changed on the first phone and deleted on the second, Budi the other way round, and both
// survive. Citra is deleted on one side only. Switching on queues her again unchanged, which must
// not count as a change that brings her back.
test('a change beats a deletion, on either side', async () => {
  const { a, b } = await twoPhones(await aGroup())
  for (const name of ['Ani', 'Budi', 'Citra']) addCustomers(a.context, name)
  await together(a, b)
  const change = (name: string) => `UPDATE customers SET notes = 'ada' WHERE name = '${name}'`
  execute(a.db, `${change('Ani')}; DELETE FROM customers WHERE name IN ('Budi', 'Citra')`)
  execute(b.db, `${change('Budi')}; DELETE FROM customers WHERE name = 'Ani'`)
  // Citra now waits too, but unchanged.
  await b.ask('sync', 'switchOff')
  await run(a)
  await b.ask('sync', 'switchOn')
  await together(a, b)
  expect(['Ani', 'Budi', 'Citra'].map(name => countOf(a, name))).toEqual([1, 1, 0])
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})

// Usernames are unique, so the two are swapped by way of x. Only the final names need to travel,
// and the receiving phone has to take in a name that another of its rows still holds.
test('a username that both gave counts up on the later phone, and two that were swapped arrive swapped', async () => {
  const group = await aGroup()
  const [ani, budi] = ['Ani', 'Budi'].map(name => group.as('CASHIER', name).user.id)
  const { a, b } = await twoPhones(group)
  for (const [id, username] of [
    [ani, 'x'],
    [budi, 'ani'],
    [ani, 'budi'],
  ])
    reviseRow(a.db, 'users', id, { username })
  group.as('CASHIER', 'Citra')
  // Adds a second citra on the other phone before either has synced, borrowing the PIN hash and
  // the role from an existing user. As the first phone sends first, this later one becomes citra-2
  // on both.
  execute(
    b.db,
    `INSERT INTO users (id, name, username, pin_hash, role_id, created_at, updated_at)
     SELECT 'other', 'Citra B', 'citra', pin_hash, role_id, created_at, updated_at FROM users LIMIT 1`,
  )
  await together(a, b)
  const users = queryAll(a.db, 'SELECT name, username FROM users ORDER BY name').map(user =>
    Object.values(user).join(),
  )
  expect(users).toEqual(['Ani,budi', 'Budi,ani', 'Citra,citra', 'Citra B,citra-2', 'Sari,sari'])
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})

// Covers the life of a claim: refused while another phone holds it, released after success and
// after failure, and left out when the server cannot be reached.
test('a sale is worked on by one phone at a time, on the newest books; without the server all the same', async () => {
  const { a, b, server } = await twoPhones(await aGroup())
  // The invisible character and the line break must not reach the other phone's message, which
  // names the holder as plain "Bu Sari".
  a.env.session = { ...a.context.user, name: 'Bu\u200b \nSari' }
  await withRecordClaim(a.env, 's', async () => {
    await expect(withRecordClaim(b.env, 's', () => {})).rejects.toThrow(
      'Transaksi ini sedang diproses di perangkat A1 (Bu Sari). Coba lagi beberapa detik lagi.',
    )
    addCustomers(a.context, 'Ani')
  })
  // Reports in its error how many customers it sees. The 1 means that the books were brought up to
  // date before the work began. As the work fails, the next claim also shows that a failure lets
  // go of the sale.
  const failing = () => Promise.reject(new Error(`sees ${countOf(b, 'Ani')}`))
  await expect(withRecordClaim(b.env, 's', failing)).rejects.toThrow('sees 1')
  expect(await withRecordClaim(a.env, 's', () => 'released')).toBe('released')
  server.off = true
  expect(await withRecordClaim(b.env, 's', () => 'done')).toBe('done')
  // A holder's name is cut at 40 characters, and one with nothing visible in it counts as no name
  // at all.
  expect([claimHolderName('x'.repeat(45)), claimHolderName('\u200b')]).toEqual(['x'.repeat(40), undefined])
})

// The two repeats are nested. The first push meets the expired token and is repeated with a new
// one; that push finds the device forgotten, so the phone registers and pushes once more, and then
// pulls. It keeps A1 because registering sends the code it already has.
test('an expired token and a forgotten device cost one renewal and one registration', async () => {
  const { a, server } = await twoPhones(await aGroup())
  addCustomers(a.context, 'Ani')
  server.devices.expireTokens()
  server.devices.forget('A1')
  // Drops the calls made while the phones were set up, so that the list below begins with this
  // run.
  server.calls.length = 0
  expect(await run(a)).toMatchObject({ lastError: null, deviceCode: 'A1' })
  expect(server.calls.map(call => call.split('/').at(-1)).join(' ')).toBe(
    'push token push register push pull',
  )
})

// The crashing listener stands before the other one, so a failure that stopped the loop would
// leave next uncalled. The run itself still ends without an error, and the log is where the crash
// can be found.
test('a listener that crashes stops neither the run nor the others, and stands in the error log', async () => {
  const { a } = await twoPhones(await aGroup())
  const next = vi.fn()
  a.env.syncService.tableChangeListeners.push(() => Promise.reject(new TypeError('rusak')), next)
  expect((await run(a)).lastError).toBeNull()
  expect(next).toHaveBeenCalledOnce()
  expect(copyErrorEntries(a.env.errorLog)).toMatchObject([{ source: 'sync', message: 'TypeError: rusak' }])
})

// Counts changed rows through SQLite's own counter. An idle run right after the last one writes
// nothing, and after two minutes one run writes a single row. The clock does not move before the
// server goes off, so the next 1 comes from the outage itself, and repeating the failure adds
// nothing.
test('a run that finds nothing writes at most once a minute, also while it fails', async () => {
  const { a, server } = await twoPhones(await aGroup())
  async function writesOfRun() {
    const before = a.db.connection.totalChanges()
    await run(a)
    return a.db.connection.totalChanges() - before
  }
  expect(await writesOfRun()).toBe(0)
  moveClock('2025-01-10T09:02')
  expect([await writesOfRun(), await writesOfRun()]).toEqual([1, 0])
  server.off = true
  expect([await writesOfRun(), await writesOfRun()]).toEqual([1, 0])
})

// Restores the first phone's database on new phones and takes both ways out. Citra is added after
// the restore, to show whether work done on the backup stays with its books.
test('a backup on another phone goes on with a code of its own group, or as a new group', async () => {
  const { a, server } = await twoPhones(await aGroup())
  async function restored() {
    const phone = await aPhone(a.env.storage.exportBytes(MAIN_DATABASE))
    connect(phone, server)
    // Starting anew and rejoining both require the permission to manage sync, so somebody has to
    // be signed in.
    phone.env.session = a.context.user
    addCustomers({ ...a.context, db: phone.db }, 'Citra')
    expect((await run(phone)).lastError?.code).toBe('CODE_REQUIRED')
    expect((await phone.ask('sync', 'status')).needsCode).toBe(true)
    return phone
  }
  const apart = await restored()
  await apart.ask('sync', 'startNewGroup')
  await together(apart, a)
  const { group } = loadSyncSettings(apart.db)
  // One version for each shared row means that each was sent exactly once. The outbox is emptied
  // before everything is queued, so Citra, who was already waiting, does not go twice.
  expect(server.log.versions(group!)).toHaveLength(Object.values(sharedRows(apart.db)).flat().length)
  expect(countOf(a, 'Citra')).toBe(0)

  const back = await restored()
  const otherCode = await apart.ask('sync', 'joinCode')
  // A code from the group that just split off is valid at the server but belongs to other books.
  // The refusal comes before anything is changed, so the right code still works afterwards.
  await expect(back.ask('sync', 'rejoin', otherCode)).rejects.toMatchObject({ code: 'OTHER_GROUP' })
  await back.ask('sync', 'rejoin', await a.ask('sync', 'joinCode'))
  await together(back, a)
  // The backup carried A1, which the first phone still uses, and A2 is the second phone. The
  // restored one therefore gets A3, and Citra reaches the old group.
  expect([loadSyncSettings(back.db).deviceCode, countOf(a, 'Citra')]).toEqual(['A3', 1])
})

// Puts a credential of one group beside books of another. startNewGroup passes through the same
// state between saving its credential and storing the group, so a run at that point must stop
// before it sends anything.
test("one group's books are never sent with another group's token", async () => {
  const { a, server } = await twoPhones(await aGroup())
  const phone = await aPhone(a.env.storage.exportBytes(MAIN_DATABASE))
  connect(phone, server)
  const { apiAccess } = phone.env
  const other = await fetchCredential(apiAccess)
  await apiAccess.credential.save(other)
  addCustomers({ ...a.context, db: phone.db }, 'Citra')
  expect((await run(phone)).lastError?.code).toBe('CODE_REQUIRED')
  expect(server.log.versions(other.group)).toEqual([])
})

// Each of these side errands is checked for success, for a failure followed by a repeat, and for
// silence when nothing has changed.
test('the server gets the QRIS picture and changed contacts once, and tells where the pages lie', async () => {
  const { a, server } = await twoPhones(await aGroup())
  expect(publicLinkBase(a.db)).toBe('https://warga.lumeka.example')

  saveQrisImage(a.context, new Uint8Array([1]))
  await run(a)
  // The picture goes up in the background after the run, so the test waits for it to appear
  // instead of expecting it at once.
  await vi.waitFor(() => expect(server.files.find('qris')).toMatchObject({ contentType: 'image/jpeg' }))
  await vi.waitFor(async () => expect(await syncQrisImage(a.env)).toBe('SAME'))
  expect(loadDuesSettings(a.db).pagesShowQris).toBe(true)
  savePaymentSettings(a.context, { clearQrisImage: true })
  server.spoil('/qris', new Refusal(500, 'DOWN', ''))
  // The first pass meets the refusal, the second removes the picture, and the third finds nothing
  // left to do. The removal has to be remembered across the failure, or the old picture would stay
  // at the server.
  const passes = [await syncQrisImage(a.env), await syncQrisImage(a.env), await syncQrisImage(a.env)]
  expect([...passes, server.files.find('qris')]).toEqual(['FAILED', 'REMOVED', 'NONE', undefined])
  expect(loadDuesSettings(a.db).pagesShowQris).toBe(false)

  await runContactsPushJob(a.env)
  addCustomers(a.context, 'Ani')
  server.spoil('/contacts', new Refusal(500, 'DOWN', ''))
  // The first hour is refused, the second sends Ani, and the third finds no change and makes no
  // call. That is why only two deliveries are listed, and why Sari is not in the second.
  for (const _hour of [1, 2, 3]) await runContactsPushJob(a.env)
  expect(server.devices.contacts).toMatchObject([
    { staff: [{ name: 'Sari' }], customers: [] },
    { staff: [], customers: [{ name: 'Ani' }] },
  ])
})

// Registration comes before the first write in switchSyncOn, so the refusal leaves sync switched
// off. The list of calls stays empty, which shows that the refusal is made on the phone.
test('a build without a server says so, and sends nothing', async () => {
  const a = await aGroup()
  const server = connect(a)
  Object.assign(a.env.apiAccess, { baseAddress: '' })
  const refusal = {
    code: 'NO_SERVER',
    message: 'Aplikasi versi ini belum punya server. Data tetap tersimpan di HP ini.',
  }
  await expect(a.ask('sync', 'switchOn')).rejects.toMatchObject(refusal)
  await expect(a.ask('ownerAccount', 'signIn', '0812345678', 'rahasia123')).rejects.toMatchObject(refusal)
  expect([server.calls, loadSyncSettings(a.db).enabled]).toEqual([[], false])
})
