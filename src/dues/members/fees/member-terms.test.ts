/*
 * Checks which versions of a member's terms takeNewestTerms saves and from which month each holds.
 * Every test starts with a newly made group and one billed house in class K, whose schedule begins
 * in January 2024. Tests write fees and reliefs straight into the tables, call refresh and read
 * the history back by schedule. Rows must be in place before refresh, because the terms are worked
 * out from what the tables hold at that call.
 */
import { beforeEach, expect, test } from 'vitest'
import { loadScheduleTermsHistory } from '../../../billing/schedules/schedule-terms'
import { insertRow, updateRows } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import type { NewRow } from '../../../core/schema/rows'
import { saveDuesSettings } from '../../../group/settings'
import { aBilledHouse } from '../../../testing/billed-house'
import { aGroup, type TestGroup } from '../../../testing/group'
import { takeNewestTerms } from './member-terms'

const stamps = { created_at: '2024-01-01', updated_at: '2024-01-01' }
let group: TestGroup
let member: string

beforeEach(async () => {
  group = await aGroup()
  member = aBilledHouse(group.context, { code: 'C-12', scheduleId: 's1', startOn: '2024-01-10', fees: {} })
  // Prices are looked up by this class, so it must match the key in the prices_json of the fees
  // below.
  updateRows(group.db, 'vivov_members', { class_id: 'K' }, 'id = ?', [member])
})

function fee(code: string, more: Partial<NewRow<'vivov_fee_catalog'>> = {}) {
  insertRow(group.db, 'vivov_fee_catalog', {
    id: code,
    location_id: requireStoreLocationId(group.db),
    code,
    label: code,
    prices_json: '{"K":25000}',
    ...stamps,
    ...more,
  })
}

/**
 * Approved and without an end unless a test overrides it, as the spread comes last.
 */
const relief = (id: string, more: Partial<NewRow<'vivov_reliefs'>>) =>
  insertRow(group.db, 'vivov_reliefs', {
    id,
    member_id: member,
    fee_code: 'sampah',
    mode: 'FREE',
    reason: '',
    status: 'DISETUJUI',
    ...stamps,
    ...more,
  })

const refresh = (from = '2024-01') => takeNewestTerms(group.context, member, from, 'Golongan diganti')

/** The versions saved after the member's first. */
const saved = () =>
  loadScheduleTermsHistory(group.db, 's1')
    .slice(1)
    .map(({ effectiveOn, terms }) => [effectiveOn, terms.relief?.map(({ reason_id }) => reason_id)])

test('a relief makes a version for its first month and one for the month after its last', () => {
  fee('sampah')
  relief('r1', { from_period: '2024-04', until_period: '2024-06' })
  relief('asked', { from_period: '2024-02', status: 'DIAJUKAN' })
  // November lies before the schedule's start and is raised to January. The second call finds
  // equal terms in each month and saves nothing more.
  refresh('2023-11')
  refresh()
  expect(saved()).toEqual([
    ['2024-01-01', []],
    ['2024-04-01', ['r1']],
    ['2024-07-01', []],
  ])
})

test('of two reliefs for one fee, the one that begins later holds from its month on', () => {
  fee('sampah')
  // Approved after r2, yet it gives way in March: the later from_period decides, not the later
  // approval.
  relief('r1', { from_period: '2024-01', approved_at: '2024-05' })
  relief('r2', { from_period: '2024-03', approved_at: '2024-01' })
  refresh()
  expect(saved()).toEqual([
    ['2024-01-01', ['r1']],
    ['2024-03-01', ['r2']],
  ])
})

test('only what every member pays regularly is billed, from its first month on', () => {
  fee('sampah', { start_period: '2024-05' })
  // A price of 0 for the member's own class keeps the fee out, whatever others pay.
  fee('gratis', { prices_json: '{"K":0,"other":5000}' })
  fee('khusus', { kind: 'KHUSUS' })
  fee('sukarela', { mandatory: 0 })
  fee('lama', { active: 0 })
  refresh()
  expect(loadScheduleTermsHistory(group.db, 's1').at(-1)!.terms.fees).toEqual([
    {
      code: 'sampah',
      label: 'sampah',
      amount_idr: 25_000,
      per: 'UNIT',
      cycle: { every_months: 1, from: '2024-05' },
    },
  ])
})

test('another due day makes new terms', () => {
  fee('sampah')
  refresh()
  saveDuesSettings(group.db, { dueDay: 5 })
  // The fees are unchanged, but the due day is part of the compared terms, so March gets a
  // version.
  refresh('2024-03')
  expect(loadScheduleTermsHistory(group.db, 's1').at(-1)).toMatchObject({
    effectiveOn: '2024-03-01',
    terms: { due: { day: 5 } },
  })
})
