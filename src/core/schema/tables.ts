// biome-ignore-all format: columns read best side by side
import { int, intOr, intOrNull, key, local, runningNumber, synced, text, textOr, textOrNull } from './columns'

/**
 * Neither column has a default, so every insert into a table with this pair must give both times.
 * Tables take it directly, or through the revised set below, which adds the removal mark and the
 * version. A column added here would enter all of those tables at once, often ahead of columns of
 * their own: roles, for one, lists position after the set. That changes the fingerprint, so
 * schemaHistory needs a new entry. In existing books the column would be appended last, and
 * without a default it would be allowed to be empty there.
 */
const stamped = { created_at: text, updated_at: text }

/** A record that people change: removal is a mark that travels, and every change counts the version up. */
const revised = { ...stamped, deleted_at: textOrNull, version: intOr(1) }

/** Settings that the whole group shares; all others belong to one device. */
export const sharedSettingKeys = [
  'pos', 'expense.categories', 'finance.paymentAccounts', 'loyalty', 'crm.member', 'hr.salaries',
  'hr.settings', 'laundry.trips', 'fnb', 'laundry.payment', 'fnb.lanPrinters', 'laundry.catalog',
  'credit.topups', 'carwash', 'workshop', 'salon', 'care', 'pet', 'laundry.itemCare', 'preorder', 'jastip',
  'catering', 'billing', 'kos', 'kos_comfort', 'vivov', 'cash', 'invite', 'utang', 'rental', 'lodging',
  'mitra',
] as const

/**
 * Every table, in the order in which the database makes them. Columns are only ever added, at the end of
 * a table, and with a new entry in `schemaHistory`.
 */
export const tables = {
  business_profile: synced({
    id: key(text), name: text, logo_path: textOrNull, address: textOrNull, phone: textOrNull,
    timezone: textOr('Asia/Jakarta'), currency: textOr('IDR'), business_type: textOr('RETAIL'),
    tax_rate_bps: intOr(0), tax_inclusive: intOr(1), rounding_unit: intOr(0), receipt_header: textOrNull,
    receipt_footer: textOrNull, receipt_width: intOr(58), invoice_prefix: textOr('INV'),
    max_cashier_discount_bps: intOr(1000), allow_negative_stock: intOr(1), ...revised,
    tax_label: textOr('PPN'), opening_hours_json: textOrNull,
  }),
  locations: synced({
    id: key(text), name: text, code: textOrNull, address: textOrNull, phone: textOrNull,
    type: textOr('STORE'), active: intOr(1), is_default: intOr(0), archived_at: textOrNull, ...revised,
    public_listed: intOr(false), public_group: textOrNull, public_types_json: textOrNull,
    public_extra_types_json: textOrNull, public_category_suggestion: textOrNull, public_name: textOrNull,
    public_description: textOrNull, public_hide_exact: intOr(false), service_modes_json: textOrNull,
    class_formats_json: textOrNull, service_radius_m: intOrNull, service_areas_json: textOrNull,
    country_code: textOrNull, region_id: textOrNull, region_code: textOrNull, region_name: textOrNull,
    city_id: textOrNull, city_code: textOrNull, city_name: textOrNull, area_id: textOrNull,
    area_code: textOrNull, area_name: textOrNull, subarea_id: textOrNull, subarea_code: textOrNull,
    subarea_name: textOrNull, postal_code: textOrNull, address_landmark: textOrNull,
    location_source: textOrNull, location_accuracy_m: intOrNull, whatsapp: textOrNull,
    social_json: textOrNull, amenities_json: textOrNull, temp_closed_until: textOrNull,
    temp_closed_note: textOrNull, public_listed_at: textOrNull, public_listed_by: textOrNull,
    timezone: textOrNull, opening_hours_json: textOrNull, latitude_e6: intOrNull, longitude_e6: intOrNull,
    public_consent_version: intOrNull, pending_point_lat_e6: intOrNull, pending_point_lng_e6: intOrNull,
    pending_point_accuracy_m: intOrNull, pending_point_by: textOrNull, pending_point_at: textOrNull,
  }),
  roles: synced({
    id: key(text), name: text, system_role: textOrNull, permissions_json: text, ...revised,
    position: textOrNull,
  }),
  users: synced({
    id: key(text), name: text, username: text, pin_hash: text, role_id: text, active: intOr(1),
    last_login_at: textOrNull, ...revised, location_ids_json: textOrNull, location_roles_json: textOrNull,
    courier: intOr(0), phone: textOrNull,
  }, { indexes: { users_username_unique: 'unique (username)' } }),
  settings: synced({
    key: key(text), value_json: text, updated_at: text,
  }, {
    syncKey: 'key', syncFilter: { column: 'key', values: sharedSettingKeys },
    merge: { records: ['value_json'] },
  }),
  units: synced({
    id: key(text), name: text, code: text, fractional: intOr(0), ...revised,
  }),
  categories: synced({
    id: key(text), name: text, parent_id: textOrNull, ...revised,
  }),
  module_flags: synced({
    key: key(text), enabled: intOr(1), config_json: textOrNull, updated_at: text,
  }, { syncKey: 'key' }),
  items: synced({
    id: key(text), name: text, description: textOrNull, item_type: textOr('STOCKED_GOOD'),
    category_id: textOrNull, unit_id: textOrNull, image_path: textOrNull, taxable: intOr(1),
    min_stock_milli: intOr(0), favorite: intOr(0), archived: intOr(0), track_lot: intOr(0),
    track_serial: intOr(0), station: textOrNull, public_price: intOr(0), public_sort: intOrNull,
    ...revised,
  }),
  item_variants: synced({
    id: key(text), item_id: text, name: textOr(''), sku: textOrNull, barcode: textOrNull,
    cost_price: intOr(0), sell_price: intOr(0), is_default: intOr(0), archived: intOr(0),
    weight_grams: intOrNull, ...revised,
  }, {
    indexes: {
      item_variants_barcode_idx: '(barcode)',
      item_variants_item_id_idx: '(item_id)',
      item_variants_sku_idx: '(sku)',
    },
  }),
  customers: synced({
    id: key(text), code: textOrNull, name: text, phone: textOrNull, email: textOrNull, address: textOrNull,
    notes: textOrNull, customer_group: textOrNull, credit_limit: intOr(0), points: intOr(0), ...revised,
    marketing_consent: intOr(0), birth_date: textOrNull, tier: textOrNull, member_no: textOrNull,
    member_since: textOrNull, merged_into: textOrNull, is_minor: intOr(0), flags_json: textOrNull,
  }, {
    indexes: {
      customers_member_no_idx: '(member_no)',
      customers_name_idx: '(name)',
      customers_phone_idx: '(phone)',
      // The few numbers that are written with more than digits behind a plus: a search reads through these alone.
      customers_loose_phone_idx: "(phone) WHERE phone GLOB '[^+0-9]*' OR phone GLOB '?*[^0-9]*'",
      customers_merged_into_idx: '(merged_into)',
    },
  }),
  cash_accounts: synced({
    id: key(text), name: text, type: text, account_number: textOrNull, opening_balance: intOr(0),
    active: intOr(1), is_default: intOr(0), location_id: textOrNull, user_id: textOrNull, ...revised,
  }),
  shifts: synced({
    id: key(text), number: text, user_id: text, location_id: text, status: textOr('OPEN'), opened_at: text,
    closed_at: textOrNull, opening_cash: intOr(0), expected_cash: intOrNull, counted_cash: intOrNull,
    cash_diff: intOrNull, note: textOrNull, ...stamped,
  }, {
    indexes: {
      shifts_number_unique: 'unique (number)',
      shifts_location_idx: '(location_id, closed_at)',
      shifts_status_idx: '(status)',
    },
    merge: { terminal: { column: 'status', values: ['CLOSED'] } },
  }),
  sales: synced({
    id: key(text), number: text, at: text, shift_id: textOrNull, user_id: textOrNull,
    customer_id: textOrNull, location_id: textOrNull, status: textOr('COMPLETED'),
    payment_status: textOr('PAID'), subtotal: intOr(0), discount_total: intOr(0), tax_total: intOr(0),
    tax_inclusive: intOr(1), rounding_adjustment: intOr(0), grand_total: intOr(0),
    cart_discount_type: textOrNull, cart_discount_value: intOrNull, coupon_code: textOrNull,
    paid_total: intOr(0), change_amount: intOr(0), due_amount: intOr(0), refunded_total: intOr(0),
    cost_total: intOr(0), note: textOrNull, idempotency_key: textOrNull, voided_at: textOrNull,
    voided_by: textOrNull, void_reason: textOrNull, ...stamped,
  }, {
    indexes: {
      sales_at_idx: '(at)',
      sales_idempotency_key_idx: '(idempotency_key)',
      sales_shift_id_idx: '(shift_id)',
      sales_customer_id_at_idx: '(customer_id, at)',
    },
    merge: { terminal: { column: 'status', values: ['VOIDED'] }, firstStands: true },
  }),
  sale_items: synced({
    id: key(text), sale_id: text, variant_id: text, item_type: text, name_snapshot: text, sku: textOrNull,
    qty_milli: int, base_price: intOr(0), unit_price: intOr(0), line_discount: intOr(0),
    cart_discount_share: intOr(0), net: intOr(0), tax: intOr(0), total: intOr(0), cost_snapshot: intOr(0),
    promotion_id: textOrNull, note: textOrNull, refunded_qty_milli: intOr(0), components_json: textOrNull,
    staff_user_id: textOrNull, serials_json: textOrNull, modifiers_json: textOrNull, uom_code: textOrNull,
    uom_factor_milli: intOrNull,
  }, {
    indexes: { sale_items_sale_id_idx: '(sale_id)' },
    merge: { firstStands: true },
  }),
  payments: synced({
    id: key(text), sale_id: text, at: text, method: text, amount: intOr(0), reference: textOrNull,
    shift_id: textOrNull, verification_status: textOrNull, verified_by: textOrNull,
    verified_at: textOrNull, verify_note: textOrNull, created_at: text,
  }, {
    indexes: { payments_sale_id_idx: '(sale_id)' },
    merge: { firstStands: true },
  }),
  cash_movements: synced({
    id: key(text), shift_id: text, at: text, type: text, amount: intOr(0), reason: textOrNull,
    user_id: textOrNull, created_at: text,
  }, {
    indexes: { cash_movements_shift_idx: '(shift_id)' },
    merge: { firstStands: true },
  }),
  account_transactions: synced({
    id: key(text), account_id: text, at: text, direction: text, amount: intOr(0), category: text,
    ref_type: textOrNull, ref_id: textOrNull, transfer_group_id: textOrNull, note: textOrNull,
    user_id: textOrNull, created_at: text,
  }, {
    indexes: { acct_tx_account_idx: '(account_id, at)', acct_tx_ref_idx: '(ref_type, ref_id)' },
    merge: { firstStands: true },
  }),
  receivables: synced({
    id: key(text), number: text, customer_id: text, sale_id: textOrNull, at: text, due_date: textOrNull,
    amount: intOr(0), paid_amount: intOr(0), status: textOr('OPEN'), note: textOrNull, ...stamped,
  }, {
    indexes: {
      receivables_customer_id_status_idx: '(customer_id, status)',
      receivables_sale_id_idx: '(sale_id)',
    },
  }),
  receivable_payments: synced({
    id: key(text), receivable_id: text, at: text, amount: intOr(0), method: textOrNull,
    account_id: textOrNull, note: textOrNull, user_id: textOrNull, created_at: text,
  }, {
    indexes: {
      receivable_payments_receivable_id_idx: '(receivable_id)',
      receivable_payments_at_idx: '(at)',
    },
  }),
  customer_credits: synced({
    id: key(text), customer_id: text, at: text, amount: int, kind: text, ref_type: textOrNull,
    ref_id: textOrNull, note: textOrNull, user_id: textOrNull, created_at: text,
  }, {
    indexes: {
      customer_credits_customer_id_at_idx: '(customer_id, at)',
      customer_credits_ref_type_ref_id_idx: '(ref_type, ref_id)',
    },
    merge: { firstStands: true },
  }),
  customer_chain_fixes: synced({
    id: key(text), customer_id: text, old_merged_into: text, new_merged_into: text, at: text,
    location_id: textOrNull, device_code: textOrNull, reason: textOr('CHAIN_FIX'),
  }, { indexes: { customer_chain_fixes_at_idx: '(at)' } }),
  refunds: synced({
    id: key(text), number: text, sale_id: text, at: text, user_id: textOrNull, approved_by: textOrNull,
    reason: textOrNull, method: text, total: intOr(0), receivable_credit: intOr(0), shift_id: textOrNull,
    created_at: text, idempotency_key: textOrNull,
  }, {
    indexes: {
      refunds_idempotency_key_idx: 'unique (idempotency_key)',
      refunds_number_idx: 'unique (number)',
      refunds_sale_id_idx: '(sale_id)',
      refunds_shift_id_idx: '(shift_id)',
    },
    merge: { firstStands: true },
  }),
  refund_items: synced({
    id: key(text), refund_id: text, sale_item_id: text, variant_id: text, qty_milli: int, amount: intOr(0),
    restock: intOr(0),
  }, {
    indexes: {
      refund_items_refund_id_idx: '(refund_id)',
      refund_items_sale_item_id_idx: '(sale_item_id)',
    },
  }),
  receivable_notes: synced({
    id: key(text), receivable_id: text, at: text, user_id: textOrNull, note: textOrNull,
  }, { indexes: { receivable_notes_receivable_id_idx: '(receivable_id)' } }),
  expenses: synced({
    id: key(text), number: text, at: text, category: text, amount: intOr(0), account_id: text,
    payee: textOrNull, note: textOrNull, user_id: textOrNull, voided_at: textOrNull,
    location_id: textOrNull, prive: intOr(0), photo_url: textOrNull, shift_id: textOrNull, ...stamped,
  }, {
    indexes: {
      expenses_number_unique: 'unique (number)',
      expenses_at_idx: '(at)',
      expenses_location_idx: '(location_id, at)',
    },
  }),
  payment_proofs: synced({
    id: key(text), payment_id: text, sale_id: text, user_id: textOrNull, source: text, taken_at: text,
    bytes: intOrNull, sha256: textOrNull, cloud: intOr(false), uploaded_at: textOrNull, purge_at: text,
    ...revised,
  }, { indexes: { payment_proofs_payment_idx: '(payment_id)', payment_proofs_sale_idx: '(sale_id)' } }),
  variant_units: synced({
    id: key(text), variant_id: text, unit_id: text, factor_milli: intOr(1000), barcode: textOrNull,
    sell_price: intOrNull, for_sale: intOr(1), for_purchase: intOr(1), ...revised,
  }, { indexes: { variant_units_variant_id_idx: '(variant_id)' } }),
  item_components: synced({
    id: key(text), parent_variant_id: text, component_variant_id: text, qty_milli: intOr(1000), ...revised,
  }, {
    indexes: {
      item_components_parent_variant_id_idx: '(parent_variant_id)',
      item_components_component_variant_id_idx: '(component_variant_id)',
    },
  }),
  approval_requests: synced({
    id: key(text), kind: text, ref_type: text, ref_id: text, amount: intOr(0), summary: textOrNull,
    requested_by: textOrNull, level: textOr('0'), status: textOr('PENDING'), payload_json: textOrNull,
    decided_by: textOrNull, decided_at: textOrNull, note: textOrNull, ...stamped,
  }, { indexes: { approval_requests_ref_type_ref_id_idx: '(ref_type, ref_id)' } }),
  price_tiers: synced({
    id: key(text), variant_id: text, customer_group: textOrNull, min_qty_milli: intOr(0), price: intOr(0),
    ...revised,
  }, { indexes: { price_tiers_variant_id_idx: '(variant_id)' } }),
  location_prices: synced({
    id: key(text), variant_id: text, location_id: text, price: intOr(0), ...revised,
  }, { indexes: { location_prices_variant_id_location_id_idx: '(variant_id, location_id)' } }),
  outlet_services: synced({
    id: key(text), variant_id: text, location_id: text, available: intOr(1), ...revised,
  }),
  price_changes: synced({
    id: key(text), variant_id: text, price: intOr(0), location_ids_json: textOrNull, starts_at: text,
    cancelled_at: textOrNull, note: textOrNull, user_id: textOrNull, ...revised,
  }, { indexes: { price_changes_variant_id_starts_at_idx: '(variant_id, starts_at)' } }),
  promotions: synced({
    id: key(text), name: text, type: text, scope: textOr('ALL'), target_ids_json: textOr('[]'),
    value: intOr(0), buy_qty: intOrNull, get_qty: intOrNull, min_qty_milli: intOrNull, code: textOrNull,
    starts_at: textOrNull, ends_at: textOrNull, active: intOr(1), usage_limit: intOrNull,
    usage_count: intOr(0), days_of_week_json: textOrNull, time_from: textOrNull, time_to: textOrNull,
    location_ids_json: textOrNull, ...revised,
  }),
  loyalty_ledger: synced({
    id: key(text), customer_id: text, at: text, points: int, kind: text, ref_type: textOrNull,
    ref_id: textOrNull, note: textOrNull, user_id: textOrNull, created_at: text,
  }, {
    indexes: {
      loyalty_ledger_customer_id_at_idx: '(customer_id, at)',
      loyalty_ledger_ref_type_ref_id_idx: '(ref_type, ref_id)',
    },
  }),
  loyalty_rewards: synced({
    id: key(text), name: text, description: textOrNull, type: textOr('FREE_PRODUCT'),
    points_cost: intOr(0), variant_id: textOrNull, qty_milli: intOrNull, voucher_kind: textOrNull,
    voucher_value: intOrNull, max_discount: intOrNull, min_spend: intOr(0), valid_days: intOrNull,
    starts_at: textOrNull, ends_at: textOrNull, active: intOr(1), sort: intOr(0), ...revised,
  }),
  reward_redemptions: synced({
    id: key(text), number: text, reward_id: text, customer_id: text, reward_name: text, type: text,
    points: intOr(0), qty: intOr(1), status: textOr('COMPLETED'), channel: textOr('POS'),
    sale_id: textOrNull, variant_id: textOrNull, qty_milli: intOrNull, location_id: textOrNull, at: text,
    user_id: textOrNull, note: textOrNull, voided_at: textOrNull, voided_by: textOrNull,
    void_reason: textOrNull, ...stamped,
  }, {
    indexes: {
      reward_redemptions_sale_id_idx: '(sale_id)',
      reward_redemptions_customer_id_at_idx: '(customer_id, at)',
    },
  }),
  loyalty_vouchers: synced({
    id: key(text), code: text, customer_id: textOrNull, source: text, redemption_id: textOrNull,
    kind: text, value: intOr(0), max_discount: intOrNull, min_spend: intOr(0), valid_from: textOrNull,
    expires_at: textOrNull, status: textOr('ACTIVE'), used_sale_id: textOrNull, used_at: textOrNull,
    note: textOrNull, ...stamped,
  }, {
    indexes: {
      loyalty_vouchers_customer_id_status_idx: '(customer_id, status)',
      loyalty_vouchers_used_sale_id_idx: '(used_sale_id)',
    },
  }),
  stock_movements: synced({
    id: key(text), at: text, variant_id: text, location_id: text, type: text, qty_milli: int,
    unit_cost: intOrNull, balance_after_milli: intOrNull, ref_type: textOrNull, ref_id: textOrNull,
    reason: textOrNull, user_id: textOrNull, lot_id: textOrNull, created_at: text,
  }, {
    indexes: {
      stock_movements_ref_type_ref_id_idx: '(ref_type, ref_id)',
      stock_movements_variant_id_location_id_at_idx: '(variant_id, location_id, at)',
    },
  }),
  stock_opnames: synced({
    id: key(text), number: text, location_id: text, status: textOr('DRAFT'), started_at: text,
    finished_at: textOrNull, note: textOrNull, user_id: textOrNull, approved_by: textOrNull,
    device_code: textOrNull, ...revised,
  }, { indexes: { stock_opnames_location_id_status_idx: '(location_id, status)' } }),
  stock_opname_items: synced({
    id: key(text), opname_id: text, variant_id: text, expected_milli: intOr(0), counted_milli: intOrNull,
    unit_cost: intOrNull, note: textOrNull, user_id: textOrNull, counted_at: textOrNull, ...revised,
  }, { indexes: { stock_opname_items_opname_id_idx: '(opname_id)' } }),
  audit_logs: synced({
    id: key(text), at: text, user_id: textOrNull, action: text, entity: text, entity_id: textOrNull,
    before_json: textOrNull, after_json: textOrNull, note: textOrNull, location_id: textOrNull,
    device_code: textOrNull,
  }, { indexes: { audit_at_idx: '(at)', audit_entity_idx: '(entity, entity_id)' } }),
  customer_reminders: synced({
    id: key(text), customer_id: text, kind: text, due_at: text, message: text, status: textOr('PENDING'),
    ref_type: textOrNull, ref_id: textOrNull, sent_at: textOrNull, channel: textOrNull,
    user_id: textOrNull, ...stamped,
  }, { indexes: { customer_reminders_due_idx: '(status, due_at)' } }),
  customer_consents: synced({
    id: key(text), customer_id: text, kind: text, text_version: textOrNull, text_hash: textOrNull,
    channel: textOrNull, signer_name: textOrNull, at: text, withdrawn_at: textOrNull, note: textOrNull,
    user_id: textOrNull, device_code: textOrNull, ...revised,
  }, { indexes: { customer_consents_customer_id_kind_idx: '(customer_id, kind)' } }),
  bill_schedules: synced({
    id: key(text), app: text, ref_type: text, ref_id: text, customer_id: text, location_id: textOrNull,
    number_base: textOrNull, start_on: text, end_on: textOrNull, status: textOr('ACTIVE'),
    track_code: textOrNull, ...revised,
  }, {
    indexes: {
      bill_schedules_customer_id_idx: '(customer_id)',
      bill_schedules_ref_type_ref_id_idx: '(ref_type, ref_id)',
    },
  }),
  bill_invoices: synced({
    id: key(text), schedule_id: text, app: text, customer_id: text, location_id: textOrNull, period: text,
    period_from: text, period_to: text, number: text, due_on: text, grace_days: intOr(0),
    late_rule_json: textOrNull, status: textOr('DRAFT'), issued_at: textOrNull, issued_by: textOrNull,
    sent_at: textOrNull, sent_by_device: textOrNull, subtotal_idr: intOr(0), paid_idr: intOr(0),
    late_fee_idr: intOr(0), late_fee_waived_json: textOrNull, rev: intOr(0), note: textOrNull,
    edited_devices_json: textOrNull, ...revised, issued_lines_json: textOrNull,
  }, {
    indexes: {
      bill_invoices_customer_id_idx: '(customer_id)',
      bill_invoices_location_id_period_idx: '(location_id, period)',
      bill_invoices_schedule_id_period_idx: '(schedule_id, period)',
      bill_invoices_status_due_on_idx: '(status, due_on)',
      // Drafting asks for every period of every schedule.
      bill_invoices_periods_idx: '(schedule_id, status, period) WHERE deleted_at IS NULL',
      bill_invoices_period_idx: '(period)',
    },
    merge: {
      terminal: { column: 'status', values: ['ISSUED', 'PART', 'PAID', 'VOID'] },
      lists: ['edited_devices_json', 'late_fee_waived_json'],
    },
  }),
  bill_invoice_lines: synced({
    id: key(text), invoice_id: text, kind: text, code: textOrNull, label: text, qty_milli: intOr(1000),
    unit_price_idr: intOr(0), fixed_idr: intOr(0), amount_idr: intOr(0), source: textOr('AUTO'),
    ref_type: textOrNull, ref_id: textOrNull, detail_json: textOrNull, sort: intOr(0), ...revised,
  }, {
    indexes: { bill_invoice_lines_invoice_id_sort_idx: '(invoice_id, sort)' },
    merge: { goesWith: 'invoice_id' },
  }),
  bill_schedule_terms: synced({
    id: key(text), schedule_id: text, effective_on: text, terms_json: text, reason: textOrNull,
    user_id: textOrNull, device_code: textOrNull, at: text, ...revised,
  }, { indexes: { bill_schedule_terms_schedule_id_effective_on_idx: '(schedule_id, effective_on)' } }),
  bill_payments: synced({
    id: key(text), invoice_id: text, number: text, amount_idr: int, method: text, sale_id: textOrNull,
    alloc_json: textOrNull, proof_id: textOrNull, confirmed_by: textOrNull, reason: textOrNull,
    user_id: textOrNull, device_code: textOrNull, at: text, ...revised,
  }, {
    indexes: {
      bill_payments_invoice_id_at_idx: '(invoice_id, at)',
      bill_payments_sale_id_idx: '(sale_id)',
    },
    merge: { firstStands: true },
  }),
  vivov_member_classes: synced({
    id: key(text), location_id: textOrNull, name: text, kind: textOr('RUMAH'), sort: intOr(0),
    active: intOr(true), ...revised,
  }, { indexes: { vivov_member_classes_location_id_idx: '(location_id)' } }),
  vivov_funds: synced({
    id: key(text), location_id: textOrNull, name: text, kind: textOr('UMUM'), target_idr: intOr(0),
    sort: intOr(0), active: intOr(true), ...revised,
  }, { indexes: { vivov_funds_location_idx: '(location_id)' } }),
  vivov_members: synced({
    id: key(text), location_id: textOrNull, kind: textOr('RUMAH'), code: text, block: textOrNull,
    number: textOrNull, class_id: textOrNull, occupancy: textOrNull, customer_id: textOrNull,
    bill_to: textOr('PEMILIK'), schedule_id: textOrNull, status: textOr('AKTIF'), joined_on: textOrNull,
    left_on: textOrNull, track_code: textOrNull, link_rotated_at: textOrNull, note: textOrNull,
    sort: intOr(0), ...revised,
  }, {
    indexes: {
      vivov_members_customer_idx: '(customer_id)',
      vivov_members_location_code_idx: 'unique (location_id, code)',
      vivov_members_track_code_idx: '(track_code)',
    },
    // Of a house that one phone gave up while another noted newcomers there.
    merge: { tellOf: { column: 'customer_id', columns: ['status', 'left_on', 'occupancy'] } },
  }),
  vivov_member_contacts: synced({
    id: key(text), member_id: text, customer_id: text, role: textOr('UTAMA'), from_on: textOrNull,
    to_on: textOrNull, ...revised,
  }, {
    indexes: {
      vivov_member_contacts_customer_idx: '(customer_id)',
      vivov_member_contacts_member_idx: '(member_id)',
    },
  }),
  vivov_fee_catalog: synced({
    id: key(text), location_id: textOrNull, code: text, label: text, purpose: textOrNull,
    kind: textOr('RUTIN'), mandatory: intOr(true), prices_json: textOrNull, cycle_json: textOrNull,
    fund_id: textOrNull, start_period: textOrNull, active: intOr(true), sort: intOr(0), ...revised,
  }, { indexes: { vivov_fee_catalog_location_id_code_idx: '(location_id, code)' } }),
  vivov_reliefs: synced({
    id: key(text), member_id: text, fee_code: text, mode: text, amount_idr: intOr(0), bps: intOrNull,
    from_period: textOrNull, until_period: textOrNull, reason: text, requested_by: textOrNull,
    approved_by: textOrNull, approved_at: textOrNull, status: textOr('DIAJUKAN'), ...revised,
  }, {
    indexes: { vivov_reliefs_member_idx: '(member_id, fee_code)' },
    // Approving has lowered the member's terms, which a rejection on another phone doesn't take back.
    merge: { terminal: { column: 'status', values: ['DISETUJUI', 'BERAKHIR'] } },
  }),
  vivov_campaigns: synced({
    id: key(text), location_id: textOrNull, code: text, name: text, purpose: textOrNull,
    mandatory: intOr(0), prices_json: textOrNull, min_idr: intOr(0), target_idr: intOr(0),
    target_json: textOrNull, due_on: textOrNull, fund_id: textOrNull, status: textOr('AKTIF'),
    closed_at: textOrNull, leftover_fund_id: textOrNull, ...revised,
  }, { indexes: { vivov_campaigns_location_id_status_idx: '(location_id, status)' } }),
  vivov_expense_meta: synced({
    id: key(text), expense_id: text, category: textOrNull, paid_to: textOrNull,
    no_receipt_reason: textOrNull, needs_approval: intOr(0), approved_by: textOrNull,
    approved_at: textOrNull, ...revised,
  }, { indexes: { vivov_expense_meta_expense_idx: 'unique (expense_id)' } }),
  vivov_closings: synced({
    id: key(text), location_id: textOrNull, period: text, kind: textOr('BULAN'), status: textOr('DRAF'),
    snapshot_json: textOrNull, text_hash: textOrNull, actual_json: textOrNull, diff_idr: intOr(0),
    checked_by: textOrNull, checked_at: textOrNull, skip_reason: textOrNull, published_at: textOrNull,
    published_by: textOrNull, ...revised,
  }, {
    indexes: { vivov_closings_location_period_idx: '(location_id, period)' },
    merge: { terminal: { column: 'status', values: ['TERBIT'] }, filled: 'snapshot_json' },
  }),
  vivov_arisans: synced({
    id: key(text), location_id: textOrNull, name: text, fund_id: textOrNull, amount_idr: intOr(0),
    cut_idr: intOr(0), order_mode: textOr('KOCOK'), late_rule: textOr('POTONG'), schedule_json: textOrNull,
    agreed_at: textOrNull, status: textOr('AKTIF'), closed_at: textOrNull, user_id: textOrNull,
    device_code: textOrNull, ...revised,
  }, { indexes: { vivov_arisans_location_id_status_idx: '(location_id, status)' } }),
  vivov_arisan_slots: synced({
    id: key(text), arisan_id: text, no: int, member_id: text, second_member_id: textOrNull, ...revised,
  }, {
    indexes: { vivov_arisan_slots_arisan_id_no_idx: '(arisan_id, no)' },
    merge: { firstStands: true },
  }),
  vivov_arisan_rounds: synced({
    id: key(text), arisan_id: text, no: int, meet_on: textOrNull, status: textOr('TERJADWAL'),
    slot_id: textOrNull, payout_idr: intOr(0), cut_idr: intOr(0), payout_at: textOrNull,
    payout_by: textOrNull, payout_expense_id: textOrNull, payout_proof_photo_id: textOrNull,
    note: textOrNull, ...revised,
  }, { indexes: { vivov_arisan_rounds_arisan_id_no_idx: '(arisan_id, no)' } }),
  vivov_officers: synced({
    id: key(text), location_id: textOrNull, user_id: textOrNull, name: text, position: text,
    blocks_json: textOrNull, from_on: textOrNull, to_on: textOrNull, ...revised,
  }, { indexes: { vivov_officers_location_idx: '(location_id, position)' } }),
  vivov_announcements: synced({
    id: key(text), location_id: textOrNull, level: textOr('INFO'), target_json: textOrNull, title: text,
    body: textOrNull, template: textOrNull, starts_at: textOrNull, ends_at: textOrNull,
    author_user_id: textOrNull, closed_at: textOrNull, push_sent_at: textOrNull, ...revised,
  }, { indexes: { vivov_announcements_location_id_level_idx: '(location_id, level)' } }),
  vivov_photos: synced({
    id: key(text), owner_type: text, owner_id: text, cloud: intOr(0), show_on_report: intOr(0),
    bytes: intOrNull, sha256: textOrNull, uploaded_at: textOrNull, purge_at: textOrNull, ...revised,
  }, { indexes: { vivov_photos_owner_idx: '(owner_type, owner_id)' } }),
  vivov_handover: synced({
    id: key(text), location_id: textOrNull, from_officer_id: textOrNull, to_officer_id: textOrNull,
    snapshot_json: textOrNull, text_hash: textOrNull, agreed_from_at: textOrNull, agreed_to_at: textOrNull,
    ...revised,
  }, { indexes: { vivov_handover_location_idx: '(location_id)' } }),
  vivov_contributions: synced({
    id: key(text), campaign_id: textOrNull, member_id: textOrNull, donor_label: textOrNull,
    anonymous: intOr(0), amount_idr: int, sale_id: textOrNull, source: textOr('PETUGAS'),
    user_id: textOrNull, device_code: textOrNull, at: text, ...revised,
  }, {
    indexes: {
      vivov_contributions_campaign_id_idx: '(campaign_id)',
      vivov_contributions_member_id_idx: '(member_id)',
    },
  }),
  vivov_box_counts: synced({
    id: key(text), location_id: textOrNull, box: text, counted_on: text, denoms_json: textOrNull,
    amount_idr: int, counter_name: text, witness_name: text, fund_id: textOrNull, sale_id: textOrNull,
    photo_id: textOrNull, user_id: textOrNull, device_code: textOrNull, at: text, ...revised,
  }, { indexes: { vivov_box_counts_location_idx: '(location_id, counted_on)' } }),
  vivov_cash_links: synced({
    id: key(text), sale_id: textOrNull, expense_id: textOrNull, box_count_id: textOrNull, fund_id: text,
    amount_idr: int, fee_code: textOrNull, period: textOrNull, user_id: textOrNull,
    device_code: textOrNull, at: text, ...revised,
  }, {
    indexes: {
      vivov_cash_links_expense_idx: '(expense_id)',
      vivov_cash_links_fund_idx: '(fund_id)',
      vivov_cash_links_sale_idx: '(sale_id)',
      vivov_cash_links_at_idx: '(at, sale_id)',
    },
    merge: { firstStands: true },
  }),
  vivov_fund_moves: synced({
    id: key(text), from_fund_id: text, to_fund_id: text, amount_idr: int, reason: text,
    approved_by: textOrNull, user_id: textOrNull, device_code: textOrNull, at: text, ...revised,
  }, {
    indexes: { vivov_fund_moves_from_idx: '(from_fund_id)', vivov_fund_moves_to_idx: '(to_fund_id)' },
    merge: { firstStands: true },
  }),
  vivov_arisan_draws: synced({
    id: key(text), arisan_id: text, round_id: text, kind: textOr('DRAW'), slot_id: text,
    candidates_json: textOrNull, random_value: intOrNull, reason: textOrNull, approved_by: textOrNull,
    user_id: textOrNull, device_code: textOrNull, at: text, ...revised,
  }, {
    indexes: {
      vivov_arisan_draws_arisan_id_idx: '(arisan_id)',
      vivov_arisan_draws_round_id_at_idx: '(round_id, at)',
    },
  }),
  vivov_announcement_acks: synced({
    id: key(text), announcement_id: text, member_id: textOrNull, kind: text, user_id: textOrNull,
    device_code: textOrNull, at: text, ...revised,
  }, { indexes: { vivov_announcement_acks_announcement_id_idx: '(announcement_id)' } }),
  vivov_link_requests: synced({
    id: key(text), member_id: textOrNull, kind: text, payload_json: textOrNull, file_ids_json: textOrNull,
    typed_name: textOrNull, ip_hash: textOrNull, user_agent: textOrNull, user_id: textOrNull,
    device_code: textOrNull, at: text, ...revised,
  }, {
    indexes: { vivov_link_requests_member_idx: '(member_id, at)' },
    // Accepting has recorded money, which a rejection on another phone doesn't take back.
    merge: { terminal: { column: 'payload_json', key: 'decision', values: ['ACCEPTED'] } },
  }),
  sync_flags: local({
    key: key(text), value: text,
  }),
  sync_outbox: local({
    id: runningNumber, table_name: text, row_id: text, op: text, at: text,
  }, { indexes: { sync_outbox_row_idx: '(table_name, row_id)' } }),
  counters: local({
    key: key(text), value: intOr(0),
  }),
  stock_levels: local({
    variant_id: key(text, 1), location_id: key(text, 2), on_hand_milli: intOr(0), avg_cost: intOr(0),
    updated_at: text,
  }),
  outgoing_messages: local({
    id: key(text), channel: text, to: text, body: text, ref_type: textOrNull, ref_id: textOrNull,
    status: textOr('PENDING'), error: textOrNull, sent_at: textOrNull, ...stamped, attempts: intOr(0),
    next_attempt_at: textOrNull,
  }, { indexes: { outgoing_messages_status_idx: '(status)' } }),
}
