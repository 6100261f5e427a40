// biome-ignore-all format: columns read best side by side
import { intOr, key, synced, text, textOr, textOrNull } from './columns'

/**
 * Both may be empty here, while the columns of the same name in tables.ts may not. The difference
 * shows in the types: a row reads them as string or null, and a new row may leave them out. Code
 * that works with tables of both kinds must therefore expect null from these. Only stock_lots and
 * laundry_quota_txns take the pair; the others list just the time columns they need. No statement
 * is written from them, since editionContract is built from tables.ts alone, so a change here
 * alters types but neither the schema's fingerprint nor any database.
 */
const stamped = { created_at: textOrNull, updated_at: textOrNull }

/**
 * Tables that only the suite's other editions have, with the columns that the shared engines use. They give rows
 * their types and are never made here: ask `hasContractTable` before touching one.
 */
export const otherEditionTables = {
  modifier_groups: synced({ id: key(text), name: textOrNull }),
  modifier_options: synced({
    id: key(text), group_id: textOrNull, name: textOrNull, price_delta: intOr(0),
    component_variant_id: textOrNull, component_qty_milli: intOr(0), deleted_at: textOrNull,
  }),
  stock_lots: synced({
    id: key(text), variant_id: textOrNull, location_id: textOrNull, lot_number: textOrNull,
    expires_at: textOrNull, qty_milli: intOr(0), ...stamped, deleted_at: textOrNull, version: intOr(1),
  }),
  sale_item_lots: synced({
    id: key(text), sale_item_id: text, lot_id: text, qty_milli: intOr(0), created_at: textOrNull,
  }),
  service_materials: synced({
    id: key(text), service_variant_id: text, material_variant_id: text, qty_milli: intOr(0), deleted_at: textOrNull,
  }),
  laundry_packages: synced({
    id: key(text), name: text, quota_milli: intOr(0), valid_days: intOr(30), sale_variant_id: textOrNull,
    unit: textOr('kg'), deleted_at: textOrNull,
  }),
  laundry_quota_txns: synced({
    id: key(text), customer_id: textOrNull, package_id: textOrNull, kind: text, qty_milli: intOr(0),
    grant_id: textOrNull, expires_at: textOrNull, ref_type: textOrNull, ref_id: textOrNull, note: textOrNull,
    user_id: textOrNull, at: textOrNull, ...stamped,
  }),
  service_orders: synced({
    id: key(text), number: textOrNull, customer_id: textOrNull, status: textOrNull, sale_id: textOrNull,
    prepaid_sale_id: textOrNull, paid_full_at: textOrNull, received_at: textOrNull, picked_up_at: textOrNull,
    updated_at: textOrNull,
  }),
  service_order_events: synced({
    id: key(text), order_id: text, at: text, status: textOrNull, note: textOrNull, channel: textOrNull,
    user_id: textOrNull,
  }),
  service_trips: synced({ id: key(text), order_id: textOrNull, customer_id: textOrNull, updated_at: textOrNull }),
  fnb_orders: synced({
    id: key(text), customer_id: textOrNull, status: textOrNull, service_charge_bps: intOr(0), updated_at: textOrNull,
  }),
  fnb_order_items: synced({
    id: key(text), order_id: text, variant_id: text, qty_milli: intOr(0), modifiers_json: textOr('[]'),
    note: textOrNull, status: textOrNull, sale_id: textOrNull, uom_id: textOrNull, created_at: textOrNull,
  }),
  online_orders: synced({
    id: key(text), number: textOrNull, channel: textOr('WEB'), status: textOrNull, fnb_order_id: textOrNull,
    bill_json: textOrNull, history_json: textOrNull, updated_at: textOrNull,
  }),
  online_order_items: synced({ id: key(text), order_id: text, fnb_item_id: textOrNull }),
  sale_tips: synced({
    id: key(text), sale_id: textOrNull, staff_user_id: textOrNull, amount: intOr(0), method: textOrNull,
    at: textOrNull, payout_id: textOrNull, voided_at: textOrNull, updated_at: textOrNull, version: intOr(1),
  }),
  appointments: synced({
    id: key(text), status: textOrNull, sale_id: textOrNull, done_at: textOrNull, updated_at: textOrNull,
  }),
  commission_payouts: synced({
    id: key(text), expense_id: textOrNull, voided_at: textOrNull, void_reason: textOrNull, updated_at: textOrNull,
  }),
  held_sales: synced({
    id: key(text), customer_id: textOrNull, status: textOrNull, cart_json: textOrNull, updated_at: textOrNull,
  }),
  vehicles: synced({
    id: key(text), customer_id: textOrNull, updated_at: textOrNull, deleted_at: textOrNull, version: intOr(1),
  }),
}
