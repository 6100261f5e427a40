/*
 * Two rules are tried on a fresh group: a period's closing is one row that is revised, restored
 * and finally locked, and a calendar day follows the group's zone setting.
 */
import { expect, test } from 'vitest'
import { execute } from '../../core/database'
import { groupZoneNoonTimestamp, localDateOf } from '../../group/days'
import { saveDuesSettings } from '../../group/settings'
import { aGroup } from '../../testing/group'
import {
  closingIsSentForReview,
  listVivovClosings,
  loadVivovClosing,
  throwIfClosingPublished,
  upsertVivovClosing,
} from './closings'

test('a period has one closing, which stands once it is published', async () => {
  const { db } = await aGroup()
  upsertVivovClosing(db, '2024-12', { status: 'TERBIT' })
  upsertVivovClosing(db, '2025-01', {})
  upsertVivovClosing(db, '2024', {})
  // Hides the row without removing it. Loading skips it, while the next upsert still finds it by
  // its id and revises it, so clearing `deleted_at` brings the same closing back.
  execute(db, 'UPDATE vivov_closings SET deleted_at = updated_at WHERE period = ?', ['2025-01'])
  expect(loadVivovClosing(db, '2025-01')).toBeUndefined()
  upsertVivovClosing(db, '2025-01', { deleted_at: null, actual_json: '{"sentAt":"x","actual":{"laci":5}}' })
  const waiting = loadVivovClosing(db, '2025-01')!
  expect(waiting).toMatchObject({ status: 'DRAF', work: { actual: { laci: 5 } } })
  expect(closingIsSentForReview(waiting)).toBe(true)
  expect(() => throwIfClosingPublished(waiting)).not.toThrow()

  const periods = (filter: Parameters<typeof listVivovClosings>[1]) =>
    listVivovClosings(db, filter).map(({ period }) => period)
  // The row for '2024' is of another kind, so it drops out here.
  expect(periods({ kind: 'BULAN' })).toEqual(['2025-01', '2024-12'])
  expect(periods({ publishedOnly: true })).toEqual(['2024-12'])
  expect(() => throwIfClosingPublished(loadVivovClosing(db, '2024-12'))).toThrow('terbit dan terkunci')
})

test('a day begins and ends where the group lives', async () => {
  const { db } = await aGroup()
  expect(groupZoneNoonTimestamp(db, '2024-05-31')).toBe('2024-05-31T05:00:00.000Z')
  // 16:30 UTC is 23:30 at seven hours ahead, still 31 May; at WIT's nine hours it is 01:30 on 1
  // June.
  expect(localDateOf(db, '2024-05-31T16:30:00.000Z')).toBe('2024-05-31')
  saveDuesSettings(db, { zone: 'WIT' })
  expect(groupZoneNoonTimestamp(db, '2024-05-31')).toBe('2024-05-31T03:00:00.000Z')
  expect(localDateOf(db, '2024-05-31T16:30:00.000Z')).toBe('2024-06-01')
})
