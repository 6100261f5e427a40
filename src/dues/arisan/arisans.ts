import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { stableIdFromKey } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import { joinContact } from '../../customers/families'
import { formatBillPeriod } from '../../shared/bill-periods'
import { newInvalidError, newNotFoundError } from '../../shared/errors'
import { parseJsonObject } from '../../shared/json'
import type { ArisanSchedule } from '../../shared/labels/arisan'

/*
 * An arisan has as many rounds as slots. In each round every slot pays in, and one slot takes the pot. A slot is one
 * member's, or two share it.
 */

export type Arisan = Row<'vivov_arisans'> & {
  schedule: { code?: string; every?: ArisanSchedule; firstOn?: string }
}
export type ArisanRound = Row<'vivov_arisan_rounds'>
export type ArisanSlot = Row<'vivov_arisan_slots'>

export const arisanFromRow = (row: Row<'vivov_arisans'>): Arisan => ({
  ...row,
  schedule: parseJsonObject<Arisan['schedule'] | null>(row.schedule_json) ?? {},
})

/** Those of this location, the newest first. */
export const listArisans = (db: AppDatabase, activeOnly = false): Arisan[] =>
  queryAll<Row<'vivov_arisans'>>(
    db,
    'SELECT * FROM vivov_arisans WHERE location_id = ? AND deleted_at IS NULL ORDER BY created_at DESC, id',
    [requireStoreLocationId(db)],
  )
    .filter(({ status }) => !activeOnly || status === 'AKTIF')
    .map(arisanFromRow)

/** Only in its own books: elsewhere its pot would be paid from another group's cash. */
export function loadArisan(db: AppDatabase, id: string): Arisan {
  const arisan = listArisans(db).find(listed => listed.id === id)
  if (!arisan) throw newNotFoundError('Arisan')
  return arisan
}

export function loadArisanRound(db: AppDatabase, id: string): ArisanRound {
  const round = queryOne<ArisanRound>(
    db,
    'SELECT * FROM vivov_arisan_rounds WHERE id = ? AND deleted_at IS NULL',
    [id],
  )
  if (!round) throw newNotFoundError('Putaran')
  return round
}

export interface RoundOfArisan {
  arisan: Arisan
  round: ArisanRound
}

export function loadRoundOfArisan(db: AppDatabase, roundId: string): RoundOfArisan {
  const round = loadArisanRound(db, roundId)
  return { round, arisan: loadArisan(db, round.arisan_id) }
}

export const isHandedOver = ({ status }: ArisanRound): boolean => status === 'DISERAHKAN'

export function requireNotHandedOver(round: ArisanRound): void {
  if (isHandedOver(round)) throw newInvalidError('Dana putaran ini sudah diserahkan')
}

export const listArisanRounds = (db: AppDatabase, arisanId: string): ArisanRound[] =>
  queryAll(db, 'SELECT * FROM vivov_arisan_rounds WHERE arisan_id = ? AND deleted_at IS NULL ORDER BY no', [
    arisanId,
  ])

export const listArisanSlots = (db: AppDatabase, arisanId: string): ArisanSlot[] =>
  queryAll(db, 'SELECT * FROM vivov_arisan_slots WHERE arisan_id = ? AND deleted_at IS NULL ORDER BY no', [
    arisanId,
  ])

export const slotMemberIds = ({ member_id, second_member_id }: ArisanSlot): string[] =>
  second_member_id ? [member_id, second_member_id] : [member_id]

export interface Participant {
  code: string
  name: string
  scheduleId: string | null
}

/** By the member's id. */
export const arisanParticipants = (db: AppDatabase, arisanId: string): Map<string, Participant> =>
  new Map(
    queryAll<Participant & { id: string }>(
      db,
      `SELECT m.id, m.code, coalesce(c.name, m.code) AS name, m.schedule_id AS scheduleId
       FROM vivov_arisan_slots s JOIN vivov_members m ON m.id IN (s.member_id, s.second_member_id)
         ${joinContact('m.customer_id')}
       WHERE s.arisan_id = ? AND s.deleted_at IS NULL`,
      [arisanId],
    ).map(({ id, ...participant }) => [id, participant]),
  )

/** By the slot's id: "Ani & Budi". For whoever may not see names, by their `code`. */
export function arisanSlotNames(
  db: AppDatabase,
  arisanId: string,
  by: 'name' | 'code' = 'name',
): Map<string, string> {
  const participants = arisanParticipants(db, arisanId)
  const namesOf = (slot: ArisanSlot) => slotMemberIds(slot).flatMap(id => participants.get(id)?.[by] ?? [])
  return new Map(listArisanSlots(db, arisanId).map(slot => [slot.id, namesOf(slot).join(' & ')]))
}

export const arisanRoundId = (arisanId: string, no: number): string =>
  stableIdFromKey(`vivov-arisan-round|${arisanId}|${no}`)

const arisanCode = ({ id, schedule }: Arisan): string => schedule.code ?? id.replaceAll('-', '').slice(0, 12)

/** Marks the lines of its bills, and its money in the funds. */
export const arisanFeeCode = (arisan: Arisan): string => `ARISAN:${arisanCode(arisan)}`

/** The period of a round's bills, and of its payout's share. */
export const roundPeriod = (arisan: Arisan, { no }: ArisanRound): string =>
  formatBillPeriod({ kind: 'arisan', code: arisanCode(arisan), round: no })

export function requireArisanName(typed: string): string {
  const name = typed.trim().replace(/\s+/g, ' ')
  if (name.length < 3 || name.length > 60) throw newInvalidError('Nama arisan 3 sampai 60 huruf')
  return name
}
