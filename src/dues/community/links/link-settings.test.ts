/*
 * Checks on a test group that the addresses in a bill's text follow the current codes, and that
 * contact settings are cleaned before they are stored. The first test depends on its order: no
 * address is there at the start, then synchronisation and the page address are set up, and then
 * the codes are changed.
 */
import { expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { queryAll, queryOne } from '../../../core/database'
import { loadDuesSettings } from '../../../group/settings'
import { storeTrackConfig } from '../../../sync/small-jobs'
import { aBilledHouse } from '../../../testing/billed-house'
import { connect, together } from '../../../testing/connected'
import { aGroup } from '../../../testing/group'
import { issueReadyBills } from '../../bills/issue-bills'
import { billMessage } from '../../bills/whatsapp/wa-messages'
import { refreshLinkInfoBeforePush } from '../../two-phones/after-sync'

test("a bill's text carries the two addresses once there is synchronisation, and the new ones after a change", async () => {
  const group = await aGroup()
  const { db, context, ask } = group
  const house = { code: 'C-1', scheduleId: 's', startOn: '2025-01-10', fees: { keamanan: 50_000 } }
  const memberId = aBilledHouse(context, house)
  issueReadyBills(context, generateDueDuesInvoices(context))
  const billId = queryOne<{ id: string }>(db, 'SELECT id FROM bill_invoices')!.id
  // Also catches a placeholder in braces that was left unfilled. `match` gives null when it finds
  // nothing, which is why the first expectation holds null and not an empty list.
  const addresses = () => billMessage(context, billId).text.match(/https?:\S+|\{\w+\}/g)
  await ask('links', 'ensureReportCode')
  expect([addresses(), loadDuesSettings(db).reportCode]).toEqual([null, undefined])

  connect(group)
  await ask('sync', 'switchOn')
  await together(group)
  refreshLinkInfoBeforePush(db)
  // The two slashes at the end must not reach the addresses, which are expected below with a
  // single one before `c/` and `kas/`.
  storeTrackConfig(db, 'https://warga.example//')
  const first = addresses()
  expect(first).toEqual([
    (await ask('members', 'detail', memberId)).link?.address,
    (await ask('links', 'settings')).address,
  ])

  // Member first and report second, as the two addresses stand in the bill's text.
  const codes = [await ask('links', 'rotateMember', memberId), await ask('links', 'rotateReport')]
  expect(addresses()).toEqual([
    `https://warga.example/c/${codes[0]}`,
    `https://warga.example/kas/${codes[1]}`,
  ])
  // Had the first addresses held these codes already, the comparison above would prove no change.
  for (const code of codes) expect(first!.join()).not.toContain(code)
  expect(
    queryAll(db, "SELECT entity_id FROM audit_logs WHERE action LIKE '%_ROTATE' ORDER BY rowid"),
  ).toEqual([{ entity_id: memberId }, { entity_id: 'vivov' }])
  await expect(ask('links', 'rotateMember', 'gone')).rejects.toThrow('Anggota tidak ditemukan')
})

test("the treasurer's contact is checked, cleaned, and reaches the pages at once", async () => {
  const { db, ask } = await aGroup()
  const save = (contactName: string, contactPhone: string) =>
    ask('links', 'saveContact', { contactName, contactPhone, showOfficerPhone: true, showPaidHouses: false })
  // Without its dash the first number has 8 digits, one below the least of 9, and the second has
  // 17, one above the most of 16. The name is too long as well, but the phone is checked first.
  for (const phone of ['0812-3456', '1'.repeat(17)])
    await expect(save('x'.repeat(61), phone)).rejects.toThrow('Nomor WhatsApp tidak valid')
  await expect(save('x'.repeat(61), '')).rejects.toThrow('Nama paling banyak 60 huruf')
  // The name has 62 characters with its spaces and 60 without them, so it just passes, and an
  // empty phone is allowed.
  await save(` ${'x'.repeat(60)} `, '')
  await save(' Bu Sri ', '+62 812-3456-789')
  const contact = {
    contactName: 'Bu Sri',
    contactPhone: '+628123456789',
    showOfficerPhone: true,
    showPaidHouses: false,
  }
  expect((await ask('links', 'settings')).contact).toEqual(contact)
  expect(loadDuesSettings(db).link).toMatchObject(contact)
})
