/*
 * Records what two people counted in a donation box, together with the money that it brings. A
 * first count books a cash sale; a correction books the signed difference, as a further sale when
 * the box held more and as an expense when it held less. What a box held is thus a sum: its first
 * count plus the corrections that point at it. The checks come first, then the money, the count,
 * its cash link and its audit line are written in one transaction. Ids are derived from keys, so
 * that a repeated save leads to the same id.
 */
import { resolvePaymentCashAccountId } from '../../../cash/accounts'
import { openDuesAutoShift } from '../../../cash/auto-shifts'
import { takeBackCausedDifference } from '../../../cash/differences/caused-differences'
import { insertAuditLog } from '../../../core/audit-log'
import { editionConfig } from '../../../core/config'
import { type AppDatabase, insertRow, inTransaction, queryAll, queryOne } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { stableIdFromKey } from '../../../core/ids'
import type { Row } from '../../../core/schema/rows'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { activeDeviceCode } from '../../../core/sync-settings'
import { nowIso } from '../../../core/time'
import { requireNotCollectorForOutflow, requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { isCalendarDay } from '../../../shared/dates'
import { newInvalidError, newNotFoundError } from '../../../shared/errors'
import { parseJsonObject } from '../../../shared/json'
import { boxes, boxLabel } from '../../../shared/labels/cashbook'
import { rejectNik } from '../../../shared/nik'
import { insertCashLink } from '../../ledger/cash-links'
import { listActiveFunds } from '../../ledger/funds'
import { postExpense } from '../expenses'
import { postIncomeSale } from '../income-sale'
import { type CountedMoney, type CountingPair, checkBoxCount, checkCountingPair } from './box-rules'

/** What a donation box held. It is never changed: a correction is a further count, of the signed difference. */
export interface BoxCount {
  id: string
  box: string
  countedOn: string
  counterName: string
  witnessName: string
  /**
   * In whole rupiah. Of a correction it is the signed difference, below zero when the box held
   * less than was recorded.
   */
  amountIdr: number
  fundId: string | null
  /** Of a correction: the count that it puts right, and why. */
  correctionOf?: string
  reason?: string
}

/** The newest first. */
export const listBoxCounts = (db: AppDatabase): BoxCount[] =>
  queryAll<Row<'vivov_box_counts'>>(
    db,
    'SELECT * FROM vivov_box_counts WHERE deleted_at IS NULL AND location_id = ? ORDER BY counted_on DESC, at DESC, id',
    [requireStoreLocationId(db)],
  ).map(row => {
    // The column holds the details as JSON: the sheets of a first count, or the reason and the
    // corrected count's id. A first count has neither of the two, so both stay undefined, and that
    // is how the rest of the code tells it from a correction.
    const { correctionOf, reason } = parseJsonObject<Partial<BoxCount>>(row.denoms_json) ?? {}
    return {
      id: row.id,
      box: row.box,
      countedOn: row.counted_on,
      counterName: row.counter_name,
      witnessName: row.witness_name,
      amountIdr: row.amount_idr,
      fundId: row.fund_id,
      correctionOf,
      reason,
    }
  })

/** What the box held by the count and its corrections. */
export const correctedAmount = (counts: readonly BoxCount[], { id, amountIdr }: BoxCount): number =>
  counts.reduce((sum, other) => (other.correctionOf === id ? sum + other.amountIdr : sum), amountIdr)

export interface BoxCountInput extends CountedMoney, CountingPair {
  /** The form's own: saved twice, the box counts once. */
  requestKey: string
  box: string
  /** Today when left out. */
  countedOn?: string
  /** The first fund when left out. */
  fundId?: string
}

/** Records a box's money as cash that came in; answers the count's id. */
export function saveBoxCount(context: ServiceContext, input: BoxCountInput): string {
  const { db, user } = context
  requireVivovManage(context)
  requirePermission(context, 'sales.checkout')
  // The id comes from the form's key. A second try finds the row and gets its id back before the
  // input is checked, so it also succeeds when the fund has been closed or the form has changed in
  // between.
  const id = stableIdFromKey(`vivov-box|${input.requestKey}`)
  if (queryOne(db, 'SELECT 1 FROM vivov_box_counts WHERE id = ?', [id])) return id
  const today = todayKeyInZone(db)
  const { box, countedOn = today } = input
  if (!boxes.some(({ code }) => code === box)) throw newInvalidError('Pilih kotak')
  // Days are compared as text, which works because year, month and day stand in that order with
  // fixed widths. The calendar check comes first, so that no other text reaches the comparison.
  if (!isCalendarDay(countedOn) || countedOn > today) throw newInvalidError('Tanggal hitung tidak valid')
  const { amountIdr, denoms } = checkBoxCount(input)
  const { counterName, witnessName } = checkCountingPair(input)
  const fundId = input.fundId ?? firstActiveFundId(db)
  // A fund that the caller names must still be active; the one filled in when it is left out comes
  // from the same list.
  if (!listActiveFunds(db).some(fund => fund.id === fundId)) throw newInvalidError('Pilih pos dana')

  inTransaction(db, () => {
    // The sale is posted first because the count's row and its cash link both need its id. Being
    // in the same transaction, it doesn't stay behind when a later insert fails.
    const saleId = postBoxSale(context, box, amountIdr, input.requestKey, `${counterName} & ${witnessName}`)
    const count = { id, box, countedOn, counterName, witnessName, amountIdr, fundId }
    insertBoxCount(context, count, { denoms }, { saleId })
    insertAuditLog(db, user.id, 'VIVOV_BOX_COUNT', 'vivov_box_counts', {
      entityId: id,
      after: { box, amount: amountIdr, counter: counterName, witness: witnessName },
    })
  })
  return id
}

export interface BoxCorrectionInput extends CountingPair {
  /** What the box really held; none when nothing was typed. */
  amount: number | null
  reason: string
}

/** Books what a box held more, or less, than its count and its earlier corrections say; answers the correction's id. */
export function correctBoxCount(context: ServiceContext, countId: string, input: BoxCorrectionInput): string {
  const { db, user } = context
  requireNotCollectorForOutflow(context)
  const counts = listBoxCounts(db)
  // Corrections are passed over here: each one has to point at a first count, or correctedAmount,
  // which looks one step deep, would miss it.
  const count = counts.find(({ id, correctionOf }) => id === countId && !correctionOf)
  if (!count) throw newNotFoundError('Hitungan kotak amal')
  // Zero is allowed, unlike in a first count: the box may turn out to have held nothing.
  if (input.amount === null || input.amount < 0) throw newInvalidError('Tulis jumlah yang benar')
  // The difference is taken from the sum as already corrected. A count of 150,000 put right to
  // 140,000 gives -10,000; put right again to 160,000 it gives +20,000, not +10,000.
  const diff = input.amount - correctedAmount(counts, count)
  if (diff === 0) throw newInvalidError('Jumlahnya sama dengan yang tercatat')
  const reason = input.reason.trim()
  if (reason.length < 3) throw newInvalidError('Tulis alasan koreksi')
  rejectNik(reason)
  // Two phones that both put the count right make one correction.
  const corrections = counts.filter(({ correctionOf }) => correctionOf === countId).length
  // The number of earlier corrections is part of the key. Phones that have both seen none use 0
  // and derive the same id, while a later correction, made when one is known, uses 1 and gets an
  // id of its own.
  const id = stableIdFromKey(`vivov-box-correction|${countId}|${corrections}`)
  // A count may be stored without a fund; its correction then goes to the first active one.
  const fundId = count.fundId ?? firstActiveFundId(db)
  // Box and day are kept from the first count, so the correction stands under the same day in the
  // list. The names are those of the pair who counted again, and the amount becomes the
  // difference.
  const correction = { ...count, ...checkCountingPair(input), id, fundId, amountIdr: diff }

  inTransaction(db, () => {
    const money =
      diff > 0
        ? { saleId: postBoxSale(context, count.box, diff, `koreksi|${id}`, `Koreksi: ${reason}`) }
        : { expenseId: postShortfall(context, -diff, reason) }
    // correctionOf and reason go into the details, from where listBoxCounts reads them back.
    insertBoxCount(context, correction, { denoms: [], correctionOf: countId, reason }, money)
    takeBackDifferenceOf(context, countId)
    insertAuditLog(db, user.id, 'VIVOV_BOX_CORRECT', 'vivov_box_counts', {
      entityId: id,
      after: { of: countId, diff, reason },
    })
  })
  return id
}

/** The cash may have been counted beside the wrong sum. */
function takeBackDifferenceOf(context: ServiceContext, countId: string): void {
  const sale =
    'SELECT s.shift_id, s.at FROM vivov_box_counts c JOIN sales s ON s.id = c.sale_id WHERE c.id = ?'
  // The shift and the time are those of the first count's sale, not of the correction. Without
  // such a sale there is no row, and nothing is taken back.
  const counted = queryOne<Pick<Row<'sales'>, 'shift_id' | 'at'>>(context.db, sale, [countId])
  if (counted) takeBackCausedDifference(context, counted.shift_id, counted.at)
}

function firstActiveFundId(db: AppDatabase): string {
  const [fund] = listActiveFunds(db)
  // With no active fund the money could belong to nobody, so the officer is told to make one
  // first.
  if (!fund) throw newInvalidError('Buat pos dana dulu')
  return fund.id
}

function postBoxSale(
  context: ServiceContext,
  box: string,
  amount: number,
  key: string,
  detail: string,
): string {
  const text = editionConfig.saleLines.BOX.replace('{kotak}', boxLabel(box))
  // Each box has a sku of its own: JUMAT gives BILL-VIVOV-BOX-JUMAT.
  const line = { key: 'box', sku: `BILL-VIVOV-BOX-${box}`, text }
  return postIncomeSale(context, { idempotencyKey: `vivov-box|${key}`, line, detail, amount, method: 'CASH' })
}

/** Nothing was bought: it needs neither a receipt nor the chair. */
function postShortfall(context: ServiceContext, amount: number, note: string): string {
  openDuesAutoShift(context)
  // The shortfall leaves the account that CASH resolves to, as the box's sales are booked with
  // that method too.
  const accountId = resolvePaymentCashAccountId(context.db, 'CASH')
  const expense = { accountId, amount, category: 'Koreksi kotak amal', note }
  return postExpense(context, expense, { no_receipt_reason: 'Koreksi hitungan kotak amal' }).id
}

/** With the fund's share of its money. */
function insertBoxCount(
  context: ServiceContext,
  { id, box, countedOn, counterName, witnessName, amountIdr, fundId }: BoxCount & { fundId: string },
  details: object,
  money: { saleId?: string; expenseId?: string },
): void {
  const { db, user } = context
  const now = nowIso()
  insertRow(db, 'vivov_box_counts', {
    id,
    location_id: requireStoreLocationId(db),
    box,
    counted_on: countedOn,
    denoms_json: JSON.stringify(details),
    amount_idr: amountIdr,
    counter_name: counterName,
    witness_name: witnessName,
    fund_id: fundId,
    sale_id: money.saleId,
    user_id: user.id,
    device_code: activeDeviceCode(db),
    at: now,
    created_at: now,
    updated_at: now,
  })
  // The link takes the signed amount, so a shortfall lowers the fund's share. It is also where an
  // expense's id is handed on: the count's row has a field for the sale alone.
  insertCashLink(context, { ...money, boxCountId: id, fundId, amount: amountIdr, feeCode: `BOX:${box}` })
}
