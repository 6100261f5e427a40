/*
 * Checks what refreshMemberLinkInfo stores for the residents' pages and how the codes of those
 * pages are given out. Both tests repeat a call on purpose, as the second one must find nothing
 * left to do.
 */
import { expect, test } from 'vitest'
import { execute, insertRow, queryAll } from '../core/database'
import { createMemberFromForm } from '../dues/members/save-member'
import { aGroup, moveClock } from '../testing/group'
import { ensureMemberTrackCodes, ensureReportCode, newLinkCode, refreshMemberLinkInfo } from './link-info'
import { savePaymentSettings } from './payment-settings'
import { loadDuesSettings, saveDuesSettings } from './settings'

test('the residents read who to pay and whom to ask, and nothing is written twice', async () => {
  const { db, context } = await aGroup()
  // The blank after the bank's name must be gone from what the pages tell.
  const account = { bank: 'BRI ', number: '1', holder: 'Sari' }
  const link = () => loadDuesSettings(db).link
  savePaymentSettings(context, { transferAccounts: [account] })
  // Of two treasurers the one entered first is shown, and the chair stands before him although he
  // was entered last.
  for (const [id, position] of [
    ['1', 'BENDAHARA'],
    ['2', 'BENDAHARA'],
    ['3', 'KETUA'],
  ])
    insertRow(db, 'vivov_officers', { id, name: id, position, created_at: id, updated_at: id })
  saveDuesSettings(db, { linkContactPhone: '0812' })
  // The first call has no earlier accounts to compare with, so payInfoChangedAt stays null instead
  // of warning payers.
  expect([refreshMemberLinkInfo(db), refreshMemberLinkInfo(db)]).toEqual([true, false])
  expect(link()).toMatchObject({
    groupName: 'RT 05 Griya Melati',
    payAccounts: [{ bank: 'BRI', number: '1', holder: 'Sari' }],
    payInfoChangedAt: null,
    officers: [
      { name: '3', position: 'KETUA' },
      { name: '1', position: 'BENDAHARA' },
    ],
  })

  // A later day shows that the stamp comes from the change of account number, not from the first
  // refresh.
  moveClock('2025-02-01')
  savePaymentSettings(context, { transferAccounts: [{ ...account, number: '2' }] })
  saveDuesSettings(db, { reportShowPhone: true })
  refreshMemberLinkInfo(db)
  expect(link()).toMatchObject({
    payInfoChangedAt: expect.stringContaining('2025-02-01'),
    officers: [{ name: '3' }, { name: '1', phone: '0812' }],
  })
})

test('a page keeps its code for good', async () => {
  const { db, context } = await aGroup()
  // Twelve random bytes make exactly 16 base64 characters, so no padding appears.
  expect(newLinkCode()).toMatch(/^[\w-]{16}$/)
  expect(ensureReportCode(db)).toBe(ensureReportCode(db))
  for (const code of ['C-1', 'C-2']) createMemberFromForm(context, { code })
  // An empty code counts as none: only C-1 gets a new one, and C-2 keeps its own.
  execute(db, "UPDATE vivov_members SET track_code = '' WHERE code = 'C-1'")
  const codes = () => queryAll(db, 'SELECT track_code FROM vivov_members ORDER BY code')
  const [, second] = codes()
  expect([ensureMemberTrackCodes(db), ensureMemberTrackCodes(db)]).toEqual([1, 0])
  expect(codes()).toEqual([{ track_code: expect.stringMatching(/^[\w-]{16}$/) }, second])
})
