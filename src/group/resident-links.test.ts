/*
 * Checks how the addresses of the residents' pages come about: first the base derived from a
 * server address, then the links of a member and of the cash report. A link needs synchronisation,
 * a code and a base together.
 */
import { expect, test } from 'vitest'
import { putSetting } from '../core/settings'
import { saveSyncSettings } from '../core/sync-settings'
import { aBilledHouse } from '../testing/billed-house'
import { aGroup } from '../testing/group'
import { ensureMemberTrackCodes, ensureReportCode } from './link-info'
import { memberLinkById, PUBLIC_BASE_SETTING, pagesOfServer, publicReportLink } from './resident-links'

// Path, query and port are dropped, and a local host gets port 8090. 'localhost:3000' parses with
// "localhost:" as its scheme and an empty host, while a bare host name doesn't parse at all; both
// give ''.
test.each([
  ['https://api.lumeka.example:8443/v1?a=b', 'https://api.lumeka.example'],
  ['http://localhost:3000', 'http://localhost:8090'],
  ['http://127.0.0.1', 'http://127.0.0.1:8090'],
  ['localhost:3000', ''],
  ['api.lumeka.example', ''],
  ['', ''],
])('the pages of the server "%s" lie at "%s"', (server, pages) => expect(pagesOfServer(server)).toBe(pages))

test('a page has an address once it has a code, and only while the group synchronises', async () => {
  const { db, context } = await aGroup()
  const member = aBilledHouse(context, { code: 'A-1', scheduleId: 's', startOn: '2025-01-10', fees: {} })
  const addresses = () => [memberLinkById(db, member), publicReportLink(db)]
  saveSyncSettings(db, { enabled: true })
  expect(addresses()).toEqual([undefined, undefined])

  ensureMemberTrackCodes(db)
  const reportCode = ensureReportCode(db)
  // Both trailing slashes must go, or the links would hold empty path segments.
  putSetting(db, PUBLIC_BASE_SETTING, { baseUrl: 'https://warga.example//' }, '')
  expect(addresses()).toEqual([
    expect.stringMatching(/^https:\/\/warga\.example\/c\/[\w-]{16}$/),
    `https://warga.example/kas/${reportCode}`,
  ])
  expect(memberLinkById(db, 'nobody')).toBeUndefined()

  // Codes and base stay stored, so the switch alone takes the links away.
  saveSyncSettings(db, { enabled: false })
  expect(addresses()).toEqual([undefined, undefined])
})
