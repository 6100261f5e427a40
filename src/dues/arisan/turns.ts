import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryAll, queryOne } from '../../core/database'
import { newId } from '../../core/ids'
import type { NewRow, Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { activeDeviceCode } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { localDateOf } from '../../group/days'
import { requireVivovManage } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import {
  type Arisan,
  type ArisanRound,
  type ArisanSlot,
  isHandedOver,
  listArisanRounds,
  listArisanSlots,
  loadRoundOfArisan,
  type RoundOfArisan,
  requireNotHandedOver,
} from './arisans'

/*
 * Whose turn a round is follows from the draws. Only a payout writes it into the round, so that a phone that draws
 * offline can't overwrite one.
 */

export type ArisanDraw = Row<'vivov_arisan_draws'>

/**
 * The slot that has each round's turn, by the round's id. A slot has one turn: where two phones gave it two, a round
 * that is paid keeps it, else the one that drew first.
 */
export function arisanTurns(db: AppDatabase, arisan: Arisan): Map<string, ArisanSlot> {
  const rounds = listArisanRounds(db, arisan.id)
  const free = new Map(listArisanSlots(db, arisan.id).map(slot => [slot.id, slot]))
  const turns = new Map<string, ArisanSlot>()
  const give = (roundId: string, slot: ArisanSlot | undefined) => {
    if (!slot || turns.has(roundId)) return
    turns.set(roundId, slot)
    free.delete(slot.id)
  }
  const slots = new Map(free)
  for (const { id, slot_id } of rounds.filter(isHandedOver)) give(id, slots.get(slot_id ?? ''))
  for (const { round_id, slot_id } of newestDraws(db, arisan.id)) give(round_id, free.get(slot_id))
  if (arisan.order_mode !== 'URUT') return turns
  for (const { id, no } of rounds)
    give(
      id,
      [...free.values()].find(slot => slot.no === no),
    )
  // A fixed order can't draw again: a round that has lost its slot takes one that is left.
  for (const { id } of rounds) give(id, [...free.values()][0])
  return turns
}

/** Of each round the one that counts, the earliest of these first. */
const newestDraws = (db: AppDatabase, arisanId: string): ArisanDraw[] =>
  listDraws(db, 'arisan_id', arisanId).filter(
    (draw, _, all) => draw === all.findLast(({ round_id }) => round_id === draw.round_id),
  )

/** In the order of their time. */
export const listArisanDraws = (db: AppDatabase, roundId: string): ArisanDraw[] =>
  listDraws(db, 'round_id', roundId)

const listDraws = (db: AppDatabase, column: 'arisan_id' | 'round_id', id: string): ArisanDraw[] =>
  queryAll(
    db,
    `SELECT * FROM vivov_arisan_draws WHERE ${column} = ? AND deleted_at IS NULL ORDER BY at, id`,
    [id],
  )

export interface DrawView {
  winner: ArisanSlot | undefined
  /** The slots that have no other round's turn, by their numbers. */
  candidates: ArisanSlot[]
}

export function arisanRoundDrawView(db: AppDatabase, roundId: string): DrawView {
  const { arisan } = loadRoundOfArisan(db, roundId)
  const turns = arisanTurns(db, arisan)
  const taken = new Set([...turns].flatMap(([id, slot]) => (id === roundId ? [] : slot.id)))
  return {
    winner: turns.get(roundId),
    candidates: listArisanSlots(db, arisan.id).filter(({ id }) => !taken.has(id)),
  }
}

/**
 * People have drawn it themselves: at the meeting, or before the circle came into the books. A running circle may also
 * have met earlier on that very day.
 */
export function isDrawnByHand(db: AppDatabase, { arisan, round }: RoundOfArisan): boolean {
  if (arisan.order_mode === 'KOCOK_TERBUKA') return true
  const enteredOn = localDateOf(db, arisan.created_at)
  return round.meet_on! < enteredOn || (round.meet_on === enteredOn && round.no > 1)
}

const secureRandom = (): number => crypto.getRandomValues(new Uint32Array(1))[0]

/** Until the payout a round may be drawn again: every draw stays on record. Answers the winning slot. */
export function drawArisanRound(
  context: ServiceContext,
  roundId: string,
  randomValue = secureRandom(),
): ArisanSlot {
  const { db } = context
  requireVivovManage(context)
  const { arisan, round } = loadRoundOfArisan(db, roundId)
  if (arisan.order_mode === 'URUT') throw newInvalidError('Arisan ini memakai urutan tetap')
  requireNotHandedOver(round)
  const { candidates } = arisanRoundDrawView(db, roundId)
  if (candidates.length === 0) throw newInvalidError('Semua nomor sudah mendapat giliran')
  const winner = candidates[randomValue % candidates.length]
  const candidates_json = JSON.stringify(candidates.map(({ id }) => id))
  inTransaction(db, () =>
    recordTurn(context, round, winner, { kind: 'DRAW', candidates_json, random_value: randomValue }),
  )
  return winner
}

/** Gives a round's turn to another slot, which gives its own in return; or notes who was drawn by hand. */
export function chooseArisanTurn(
  context: ServiceContext,
  roundId: string,
  slotId: string,
  typedReason = '',
): void {
  const { db } = context
  requireVivovManage(context)
  const { arisan, round } = loadRoundOfArisan(db, roundId)
  requireNotHandedOver(round)
  const turns = arisanTurns(db, arisan)
  const before = turns.get(roundId)
  const slot = listArisanSlots(db, arisan.id).find(({ id }) => id === slotId)
  const itsRound = listArisanRounds(db, arisan.id).find(({ id }) => turns.get(id)?.id === slotId)
  if (!slot || slotId === before?.id || (itsRound && isHandedOver(itsRound)))
    throw newInvalidError('Pilihan arisan tidak dikenal')
  if (!before && (itsRound || !isDrawnByHand(db, { arisan, round })))
    throw newInvalidError('Kocok dulu putaran ini')
  const reason = typedReason.trim()
  if (before && reason.length < 3) throw newInvalidError('Tulis alasan tukar giliran')
  const choice = { kind: 'CHOOSE', reason: reason || null } as const
  inTransaction(db, () => {
    recordTurn(context, round, slot, choice)
    if (before && itsRound) recordTurn(context, itsRound, before, choice)
  })
}

type HowGiven = { kind: 'DRAW' | 'CHOOSE' } & Pick<
  NewRow<'vivov_arisan_draws'>,
  'candidates_json' | 'random_value' | 'reason'
>

function recordTurn({ db, user }: ServiceContext, round: ArisanRound, slot: ArisanSlot, how: HowGiven): void {
  const now = nowIso()
  insertRow(db, 'vivov_arisan_draws', {
    id: newId(),
    arisan_id: round.arisan_id,
    round_id: round.id,
    slot_id: slot.id,
    ...how,
    user_id: user.id,
    device_code: activeDeviceCode(db),
    at: behindLastDraw(db, round.arisan_id, now),
    created_at: now,
    updated_at: now,
  })
  const action = how.kind === 'DRAW' ? 'VIVOV_ARISAN_DRAW' : 'VIVOV_ARISAN_TURN'
  insertAuditLog(db, user.id, action, 'vivov_arisan_rounds', {
    entityId: round.id,
    after: { round: round.no, slot: slot.no },
    note: how.reason ?? undefined,
  })
}

/** A new draw must count, also on a phone whose clock is behind. */
function behindLastDraw(db: AppDatabase, arisanId: string, now: string): string {
  const sql = 'SELECT max(at) AS last FROM vivov_arisan_draws WHERE arisan_id = ?'
  const { last } = queryOne<{ last: string | null }>(db, sql, [arisanId])!
  return last && last >= now ? new Date(Date.parse(last) + 1).toISOString() : now
}
