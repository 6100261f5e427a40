/*
 * Turns a typed draft into a stored arisan with its own fund, slots and rounds. Rights, name,
 * terms and slots are checked before the transaction opens, so a refused draft writes nothing;
 * inside it the fund, the arisan, the slots with their rounds and the audit entry are written
 * together or not at all. The fee code made from the name is the root of the ids: those of the
 * fund and the arisan derive from it, and those of the slots and rounds from the arisan's id.
 */
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryAll } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { stableIdFromKey } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { activeDeviceCode } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { nextSort } from '../../group/next-sort'
import { requireVivovManage } from '../../group/rights'
import { addDaysToKey, addMonthsClamped, formatIsoDate, isCalendarDay } from '../../shared/dates'
import { newInvalidError } from '../../shared/errors'
import {
  type ArisanLateRule,
  type ArisanOrder,
  type ArisanSchedule,
  arisanLateRules,
  arisanOrders,
  arisanSchedules,
} from '../../shared/labels/arisan'
import { isWholeBetween } from '../../shared/numbers'
import { uniqueFeeCodeFromName } from '../ledger/fee-codes'
import { fundIdFor, newFundName } from '../ledger/funds'
import { loadVivovMembers } from '../members/members'
import { arisanFromRow, arisanRoundId, requireArisanName } from './arisans'

export interface ArisanDraft {
  name: string
  /** The day of the first meeting. */
  firstOn: string
  /**
   * With 'WEEK' the meetings are seven days apart; meetingDay takes the other choices as monthly.
   */
  every: ArisanSchedule
  order: ArisanOrder
  /**
   * Under 'TUNDA' a winner with open deposits can't be paid out; otherwise they are deducted from
   * the pot.
   */
  lateRule: ArisanLateRule
  /** What a slot pays in each round. */
  amount: number
  /** What the group keeps of each pot, for the meeting's food. */
  cut: number
  disclaimerAccepted: boolean
  /** In their order; each one member's id, or two for half shares. */
  slots: readonly (readonly string[])[]
}

/** The ids follow from the name: the same arisan typed on two offline phones becomes one. Answers its id. */
export function createArisan(context: ServiceContext, draft: ArisanDraft): string {
  const { db, user } = context
  requireVivovManage(context)
  const name = requireArisanName(draft.name)
  // The terms go first: the limit for the cut multiplies the amount, which must be a whole number
  // above 0 by then.
  requireSoundTerms(draft)
  requireSoundSlots(db, draft)
  const { amount, cut, every, firstOn, slots } = draft
  return inTransaction(db, () => {
    const locationId = requireStoreLocationId(db)
    const code = uniqueFeeCodeFromName(name, takenCodes(db))
    const id = stableIdFromKey(`vivov-arisan|${locationId}|${code}`)
    const now = nowIso()
    // The fund is inserted while this row is being put together, so it exists before the row that
    // points to it. The code is kept within schedule_json, where takenCodes finds it again.
    insertRow(db, 'vivov_arisans', {
      id,
      location_id: locationId,
      name,
      fund_id: insertArisanFund(db, locationId, code, name),
      amount_idr: amount,
      cut_idr: cut,
      order_mode: draft.order,
      late_rule: draft.lateRule,
      schedule_json: JSON.stringify({ code, every, firstOn }),
      agreed_at: now,
      user_id: user.id,
      device_code: activeDeviceCode(db),
      created_at: now,
      updated_at: now,
    })
    insertSlotsAndRounds(db, id, draft)
    insertAuditLog(db, user.id, 'VIVOV_ARISAN_CREATE', 'vivov_arisans', {
      entityId: id,
      after: { name, amount, cut, slots: slots.length },
    })
    return id
  })
}

function requireSoundTerms({
  disclaimerAccepted,
  amount,
  firstOn,
  every,
  order,
  lateRule,
}: ArisanDraft): void {
  if (!disclaimerAccepted) throw newInvalidError('Setujui dulu pernyataan arisan')
  if (!isWholeBetween(amount, 1)) throw newInvalidError('Nominal harus lebih dari 0')
  if (!isCalendarDay(firstOn)) throw newInvalidError('Tanggal pertemuan tidak valid')
  const isAmong = (choices: readonly { code: string }[], chosen: string) =>
    choices.some(({ code }) => code === chosen)
  // The types don't hold at run time, and an unknown schedule would pass for a monthly one in
  // meetingDay.
  if (
    !isAmong(arisanSchedules, every) ||
    !isAmong(arisanOrders, order) ||
    !isAmong(arisanLateRules, lateRule)
  )
    throw newInvalidError('Pilihan arisan tidak dikenal')
}

function requireSoundSlots(db: AppDatabase, { slots, amount, cut }: ArisanDraft): void {
  if (slots.length < 2) throw newInvalidError('Arisan perlu paling sedikit 2 bagian')
  // At least one rupiah of a full pot must be left for the winner: with 4 slots of 100,000 the cut
  // may be 0 to 399,999.
  if (!isWholeBetween(cut, 0, amount * slots.length - 1))
    throw newInvalidError('Potongan harus lebih kecil dari dana satu putaran')
  // The set is smaller than the list when both halves name the same member. One member may still
  // hold several slots, whose deposits are then added up.
  if (slots.some(members => members.length > 2 || new Set(members).size < members.length))
    throw newInvalidError('Setengah bagian diisi dua orang yang berbeda')
  const active = new Set(loadVivovMembers(db, { status: 'AKTIF' }).map(({ id }) => id))
  // An empty slot gets past the check above, so its length is tested here.
  if (!slots.every(members => members.length > 0 && members.every(id => active.has(id))))
    throw newInvalidError('Peserta harus anggota aktif')
}

/** A bill names its arisan by the code alone, so no code is given twice: not elsewhere, and not after a deletion. */
const takenCodes = (db: AppDatabase): string[] =>
  queryAll<Row<'vivov_arisans'>>(db, 'SELECT * FROM vivov_arisans').flatMap(
    row => arisanFromRow(row).schedule.code ?? [],
  )

function insertArisanFund(db: AppDatabase, locationId: string, code: string, name: string): string {
  const id = fundIdFor(locationId, `A:${code}`)
  const now = nowIso()
  insertRow(db, 'vivov_funds', {
    id,
    location_id: locationId,
    name: newFundName(db, locationId, name),
    kind: 'ARISAN',
    sort: nextSort(db, 'vivov_funds', locationId),
    created_at: now,
    updated_at: now,
  })
  return id
}

function insertSlotsAndRounds(db: AppDatabase, arisanId: string, draft: ArisanDraft): void {
  const now = nowIso()
  // There are as many rounds as slots, and both count from 1. The number is part of their ids, so
  // the order of the draft's slots decides which id each gets.
  draft.slots.forEach(([member_id, second_member_id], index) => {
    const no = index + 1
    const shared = { arisan_id: arisanId, no, created_at: now, updated_at: now }
    const slotId = stableIdFromKey(`vivov-arisan-slot|${arisanId}|${no}`)
    insertRow(db, 'vivov_arisan_slots', { id: slotId, member_id, second_member_id, ...shared })
    insertRow(db, 'vivov_arisan_rounds', {
      id: arisanRoundId(arisanId, no),
      meet_on: meetingDay(draft, index),
      ...shared,
    })
  })
}

/** Months count from the first meeting: after a short month the 31st comes back. */
function meetingDay({ firstOn, every }: ArisanDraft, roundsLater: number): string {
  if (every === 'WEEK') return addDaysToKey(firstOn, 7 * roundsLater)
  // The day is taken from firstOn for each round and not from the round before: 2025-01-31 gives
  // 2025-02-28, then 2025-03-31.
  const [year, month, day] = firstOn.split('-').map(Number)
  return formatIsoDate(addMonthsClamped(year, month + roundsLater, day))
}
