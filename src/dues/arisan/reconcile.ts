import { type AppDatabase, inTransaction, queryAll, queryOne, reviseRow } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { parseJsonObject } from '../../shared/json'
import {
  type Arisan,
  type ArisanRound,
  arisanFromRow,
  isHandedOver,
  listArisanRounds,
  roundPeriod,
} from './arisans'
import { arisanTurns } from './turns'

/** An expense by which a round's pot was handed over. */
export type Payout = Pick<Row<'expenses'>, 'id' | 'number' | 'amount' | 'at' | 'user_id' | 'voided_at'> &
  Pick<Row<'vivov_cash_links'>, 'fund_id' | 'period'>

/** What a payout's audit row tells beyond its expense. */
export interface PayoutRecord {
  slotId: string
  /** What of the pot wasn't paid out: the group's part, and what had been bought with it. */
  cut: number
}

/** Of all arisans, the cancelled ones too; the oldest first. */
export const listPayouts = (db: AppDatabase): Payout[] =>
  queryAll(
    db,
    `SELECT e.id, e.number, e.amount, e.at, e.user_id, e.voided_at, l.fund_id, l.period
     FROM expenses e CROSS JOIN vivov_cash_links l ON l.expense_id = e.id
     WHERE l.fee_code GLOB 'ARISAN:*' AND l.amount_idr < 0 AND l.deleted_at IS NULL ORDER BY e.at, e.id`,
  )

/** Known by the fund too: the group's other circle can have the same code, and then the same periods. */
export const payoutsOfRound = (payouts: readonly Payout[], arisan: Arisan, round: ArisanRound): Payout[] =>
  payouts.filter(({ fund_id, period }) => fund_id === arisan.fund_id && period === roundPeriod(arisan, round))

/**
 * Makes the rounds say what the cash book says, after a payout, its cancellation, or news from another phone. It
 * writes only what changes, so that phones don't answer each other for ever.
 */
export function reconcileArisanRounds(db: AppDatabase): void {
  const arisans = queryAll<Row<'vivov_arisans'>>(db, 'SELECT * FROM vivov_arisans WHERE deleted_at IS NULL')
  const payouts = listPayouts(db)
  inTransaction(db, () => {
    for (const arisan of arisans.map(arisanFromRow)) {
      for (const round of listArisanRounds(db, arisan.id)) reconcileRound(db, arisan, round, payouts)
      reconcileStatus(db, arisan)
    }
  })
}

/**
 * Looks at every column: two phones' versions of a round are merged column by column, and one can hold the slot of a
 * payout and the amount of another, or have been handed over without any.
 */
function reconcileRound(
  db: AppDatabase,
  arisan: Arisan,
  round: ArisanRound,
  payouts: readonly Payout[],
): void {
  const isNamed = ({ id }: Payout) => id === round.payout_expense_id
  const standing = payoutsOfRound(payouts, arisan, round).filter(({ voided_at }) => !voided_at)
  const payout = standing.find(isNamed) ?? standing[0]
  const isOnItsWay = round.payout_expense_id !== null && !payouts.some(isNamed)
  if (!payout && isOnItsWay) return
  const values: Partial<ArisanRound> = payout ? handedOver(db, arisan, round, payout) : notHandedOver
  if (Object.entries(values).some(([column, value]) => value !== round[column as keyof ArisanRound]))
    reviseRow(db, 'vivov_arisan_rounds', round.id, values)
}

const notHandedOver = {
  status: 'TERJADWAL',
  slot_id: null,
  cut_idr: 0,
  payout_idr: 0,
  payout_at: null,
  payout_by: null,
  payout_expense_id: null,
}

function handedOver(db: AppDatabase, arisan: Arisan, round: ArisanRound, payout: Payout) {
  // Another phone may have drawn since: the audit row knows who got this money.
  const audit = queryOne<{ after_json: string | null }>(
    db,
    "SELECT after_json FROM audit_logs WHERE entity = 'expenses' AND entity_id = ? AND action = 'VIVOV_ARISAN_PAYOUT'",
    [payout.id],
  )
  const record = parseJsonObject<Partial<PayoutRecord> | null>(audit?.after_json)
  return {
    status: 'DISERAHKAN',
    slot_id: record?.slotId ?? arisanTurns(db, arisan).get(round.id)?.id ?? null,
    cut_idr: record?.cut ?? arisan.cut_idr,
    payout_idr: payout.amount,
    payout_at: payout.at,
    payout_by: payout.user_id,
    payout_expense_id: payout.id,
  }
}

function reconcileStatus(db: AppDatabase, { id, status }: Arisan): void {
  const rounds = listArisanRounds(db, id)
  const isOver = rounds.length > 0 && rounds.every(isHandedOver)
  if (isOver && status === 'AKTIF') {
    const lastPayoutAt = rounds
      .map(({ payout_at }) => payout_at)
      .sort()
      .at(-1)
    reviseRow(db, 'vivov_arisans', id, { status: 'SELESAI', closed_at: lastPayoutAt })
  } else if (status === 'SELESAI' && !rounds.every(isHandedOver)) {
    reviseRow(db, 'vivov_arisans', id, { status: 'AKTIF', closed_at: null })
  }
}
