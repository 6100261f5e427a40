/*
 * Takes the materials of a sold service out of stock and adds their cost to the sale's item; a
 * void puts them back, cancels tips and frees the appointment. The stock movements link the two:
 * the sale marks them with the id of its item, and the void looks them up by it. Thus a void
 * undoes what was really used, even if the service's materials or the settings have changed since.
 */
import { insertAccountTransaction } from '../../cash/accounts'
import { insertCashMovement } from '../../cash/shifts'
import { insertAuditLog } from '../../core/audit-log'
import {
  type AppDatabase,
  hasContractTable,
  queryAll,
  queryOne,
  reviseRow,
  updateRows,
} from '../../core/database'
import { actIds } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { getSetting } from '../../core/settings'
import { amountForQty } from '../pricing/line-totals'
import type { SaleHook, SoldLine, VoidedSale } from '../sale-hooks'
import { applyStockMovement } from '../stock/stock-movements'
import { stockHooksEnabled } from '../stock/stock-switch'
import { addSaleItemExtraCost } from './extra-cost'

/** A service uses up its materials. Its void also undoes the tips that came with it, and reopens its appointment. */
export const serviceMaterialSaleHook: SaleHook = {
  key: 'salon',
  onSaleLine: consumeServiceMaterials,
  onVoid(context, voided) {
    reverseMaterialUsage(context, voided)
    // Materials go back in any case; tips and the appointment are left alone where there is no
    // table of appointments.
    if (!hasContractTable(context.db, 'appointments')) return
    voidTipsOfSale(context, voided)
    reopenAppointment(context, voided)
  },
}

function consumeServiceMaterials({ db, user }: ServiceContext, sold: SoldLine): void {
  const { at, line, locationId, saleItemId, saleNumber } = sold
  if (line.itemType !== 'SERVICE' || !stockHooksEnabled || !isMaterialUsageOn(db)) return
  const materials = queryAll<Row<'service_materials'>>(
    db,
    'SELECT * FROM service_materials WHERE service_variant_id = ? AND deleted_at IS NULL ORDER BY material_variant_id',
    [line.variantId],
  )
  let cost = 0
  for (const material of materials) {
    // The service's quantity of the material is scaled to the quantity sold. What comes to nothing
    // moves no stock and adds no cost.
    const used = amountForQty(material.qty_milli, line.qtyMilli)
    if (used <= 0) continue
    // Usage is a negative quantity. The movement answers with the average cost by which the
    // material is valued below.
    const { averageCost } = applyStockMovement(db, {
      variantId: material.material_variant_id,
      locationId,
      type: 'USAGE',
      qtyMilli: -used,
      refType: 'sale_usage',
      refId: saleItemId,
      reason: `Pemakaian bahan ${saleNumber}`,
      userId: user.id,
      at,
    })
    cost += amountForQty(averageCost, used)
  }
  // The costs of all materials are added in one go, and a service without materials adds zero.
  addSaleItemExtraCost(db, sold, cost)
}

function isMaterialUsageOn(db: AppDatabase): boolean {
  // The table is checked before the setting is read, since the caller queries it right after a
  // yes.
  if (!hasContractTable(db, 'service_materials')) return false
  const care = getSetting<{ serviceTypes?: unknown; materialUsage?: unknown } | null>(db, 'care')
  // At least one service type must be set up. `materialUsage` counts as on when it is missing;
  // only an explicit false turns it off.
  return Array.isArray(care?.serviceTypes) && care.serviceTypes.length > 0 && care.materialUsage !== false
}

function reverseMaterialUsage({ db, user }: ServiceContext, { at, items, sale }: VoidedSale): void {
  const usages = queryAll<Row<'stock_movements'>>(
    db,
    "SELECT * FROM stock_movements WHERE ref_type = 'sale_usage' AND ref_id IN (SELECT value FROM json_each(?)) ORDER BY rowid",
    [JSON.stringify(items.map(({ id }) => id))],
  )
  // Each movement is mirrored: a usage of -500 goes back as 500, to the same location and at the
  // unit cost noted then. The new rows have a `refType` of their own, so the query above doesn't
  // take them for usages.
  for (const usage of usages) {
    applyStockMovement(db, {
      variantId: usage.variant_id,
      locationId: usage.location_id,
      type: 'USAGE',
      qtyMilli: -usage.qty_milli,
      unitCost: usage.unit_cost ?? undefined,
      refType: 'sale_usage_void',
      refId: usage.ref_id!,
      reason: `Batal pemakaian bahan ${sale.number}`,
      userId: user.id,
      at,
    })
  }
}

function voidTipsOfSale(context: ServiceContext, voided: VoidedSale): void {
  const { db } = context
  if (!hasContractTable(db, 'sale_tips')) return
  // Tips that are already voided are left out, or their money would be taken out a second time.
  const tips = queryAll<Row<'sale_tips'>>(
    db,
    'SELECT * FROM sale_tips WHERE sale_id = ? AND voided_at IS NULL ORDER BY rowid',
    [voided.sale.id],
  )
  for (const tip of tips) voidTip(context, tip, voided)
}

function voidTip(
  context: ServiceContext,
  { id, amount, method }: Row<'sale_tips'>,
  { at, sale }: VoidedSale,
): void {
  const { db, user } = context
  // The ids of the counter entries are derived from the tip's id, a separate one for each table.
  const ids = actIds(`tip-void|${id}`)
  const note = `Void tip · ${sale.number}`
  reviseRow(db, 'sale_tips', id, { voided_at: at, updated_at: at })
  // Cash leaves the drawer of the shift in which the sale was made; without a shift there is no
  // drawer to correct.
  if (method === 'CASH' && sale.shift_id)
    insertCashMovement(context, {
      id: ids('cash_movements'),
      shift_id: sale.shift_id,
      type: 'OUT',
      amount,
      reason: note,
      at,
    })
  // The money goes out of the account that received this tip, whatever the method of payment. A
  // tip that was never booked to an account ends here.
  const received = queryOne<{ account_id: string }>(
    db,
    "SELECT account_id FROM account_transactions WHERE ref_type = 'sale_tip' AND ref_id = ? ORDER BY rowid LIMIT 1",
    [id],
  )
  if (!received) return
  insertAccountTransaction(db, {
    id: ids('account_transactions'),
    account_id: received.account_id,
    at,
    direction: 'OUT',
    amount,
    category: 'OTHER_OUT',
    ref_type: 'sale_tip_void',
    ref_id: id,
    note,
    user_id: user.id,
  })
}

/** One that never took place only loses its sale. */
function reopenAppointment({ db, user }: ServiceContext, { at, sale }: VoidedSale): void {
  const appointment = queryOne<Row<'appointments'>>(
    db,
    'SELECT * FROM appointments WHERE sale_id = ? ORDER BY rowid LIMIT 1',
    [sale.id],
  )
  if (!appointment) return
  // A finished appointment goes back to IN_SERVICE and loses its `done_at`, so that it can be sold
  // again. One with status NO_SHOW or CANCELLED keeps that status.
  const tookPlace = appointment.status !== 'NO_SHOW' && appointment.status !== 'CANCELLED'
  const status = tookPlace ? 'IN_SERVICE' : appointment.status
  const changes = { status, sale_id: null, done_at: tookPlace ? null : undefined, updated_at: at }
  updateRows(db, 'appointments', changes, 'id = ?', [appointment.id])
  // The audit entry keeps the sale's id, which the appointment itself has just lost.
  insertAuditLog(db, user.id, 'UPDATE', 'appointments', {
    entityId: appointment.id,
    before: { status: appointment.status, saleId: sale.id },
    after: { status, saleId: null },
    note: `Transaksi ${sale.number} di-void`,
  })
}
