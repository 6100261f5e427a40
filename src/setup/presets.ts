/*
 * Turns a business type into a list of additions and switches, then writes that list to the
 * database. Planning and applying are separate: planPresetForStore reads what the books hold,
 * planBusinessPreset compares it with the preset without touching the database, and
 * applyBusinessPreset writes the finished plan. Units and categories are matched regardless of
 * case and outer spaces. Module flags overwrite what is stored, while settings that exist are
 * kept.
 */
import { productConfig } from '../core/config'
import type { BusinessPreset } from '../core/config/presets'
import type { PresetUnit } from '../core/config/setup'
import { type AppDatabase, execute, insertRow, queryAll, updateRows } from '../core/database'
import { newId } from '../core/ids'
import { nowIso } from '../core/time'
import { requireBusinessProfile } from '../group/business-profile'
import { newInvalidError } from '../shared/errors'

const { presets, presetRules, tripService, laundryPayment } = productConfig

/** What the books hold already, and a preset need not add. */
export interface PresetBaseline {
  unitCodes: readonly string[]
  categoryNames: readonly string[]
}

/** What applying a preset will change. It adds and switches, and never removes. */
export interface BusinessPresetPlan {
  /**
   * Holds the finished answer of planBusinessPreset, so a caller can show it before
   * applyBusinessPreset writes it.
   */
  businessType: string
  addUnits: readonly PresetUnit[]
  addCategories: readonly string[]
  /**
   * Has an entry for every toggleable module, on or off, so applying a preset also switches
   * modules back on.
   */
  moduleFlags: readonly { key: string; enabled: boolean }[]
  /**
   * For display only: applyBusinessPreset doesn't write them.
   */
  suggestedAddons: readonly { key: string; label: string; reason: string }[]
  /**
   * A field that is left out means the profile keeps its own value.
   */
  profile: { allowNegativeStock?: boolean; receiptFooter?: string }
  /** By settings key; one that exists is left as it is. */
  settings: Readonly<Record<string, unknown>>
}

/**
 * The own-property check keeps a text such as "constructor" from finding something inherited from
 * Object instead of a preset. Null, undefined, empty and unknown types all give undefined.
 */
export const businessTypePreset = (businessType: string | null | undefined): BusinessPreset | undefined =>
  businessType && Object.hasOwn(presets, businessType) ? presets[businessType] : undefined

export function planPresetForStore(db: AppDatabase, businessType: string): BusinessPresetPlan {
  const unitCodes = queryAll<{ code: string }>(db, 'SELECT code FROM units').map(unit => unit.code)
  const categoryNames = queryAll<{ name: string }>(db, 'SELECT name FROM categories').map(({ name }) => name)
  requireBusinessProfile(db)
  return planBusinessPreset(businessType, { unitCodes, categoryNames })
}

/**
 * Throws for an unknown type before anything is compared.
 */
export function planBusinessPreset(businessType: string, baseline: PresetBaseline): BusinessPresetPlan {
  const preset = businessTypePreset(businessType)
  if (!preset) throw newInvalidError('Jenis usaha tidak dikenal')
  // A false for negative stock is a real choice and stays in the plan, hence the test against
  // undefined below; an empty footer is dropped.
  const { allowNegativeStock, receiptFooter } = preset
  const units = new Set(baseline.unitCodes.map(comparable))
  const categories = new Set(baseline.categoryNames.map(comparable))
  return {
    businessType,
    addUnits: preset.units.filter(({ code }) => !units.has(comparable(code))),
    addCategories: preset.categories.filter(name => !categories.has(comparable(name))),
    moduleFlags: presetRules.toggleableModules.map(key => ({
      key,
      enabled: !preset.modulesOff.includes(key),
    })),
    suggestedAddons: preset.suggestedAddons.map(({ key, reason }) => ({
      key,
      label: presetRules.moduleLabels[key] ?? key,
      reason,
    })),
    profile: {
      ...(allowNegativeStock !== undefined && { allowNegativeStock }),
      ...(receiptFooter && { receiptFooter }),
    },
    settings: presetSettings(preset),
  }
}

function presetSettings(preset: BusinessPreset): Record<string, unknown> {
  const settings: Record<string, unknown> = {}
  if (preset.tripService) settings[tripService.setting] = { mode: preset.tripService, freeFeeMinTotal: null }
  if (preset.laundryPayment)
    settings[laundryPayment.setting] = {
      mode: preset.laundryPayment,
      revenueAt: laundryPayment.newStore.revenueAt,
    }
  return settings
}

/**
 * Makes " Kg " and "kg" the same key; used for comparing only, so names are stored as the preset
 * spells them.
 */
const comparable = (text: string) => text.trim().toLowerCase()

/** Part of the caller's transaction. */
export function applyBusinessPreset(db: AppDatabase, plan: BusinessPresetPlan): void {
  const now = nowIso()
  const stamps = { created_at: now, updated_at: now }
  // These inserts check nothing themselves, so the plan has to match the current rows: applying
  // the same plan twice would try to insert its units and categories again.
  for (const unit of plan.addUnits) insertRow(db, 'units', { id: newId(), ...unit, ...stamps })
  for (const name of plan.addCategories) insertRow(db, 'categories', { id: newId(), name, ...stamps })
  for (const { key, enabled } of plan.moduleFlags)
    execute(
      db,
      'INSERT INTO module_flags(key, enabled, updated_at) VALUES(?, ?, ?) ON CONFLICT(key) DO UPDATE SET enabled = excluded.enabled, updated_at = excluded.updated_at',
      [key, Number(enabled), now],
    )
  for (const [key, value] of Object.entries(plan.settings))
    execute(
      db,
      'INSERT INTO settings(key, value_json, updated_at) VALUES(?, ?, ?) ON CONFLICT(key) DO NOTHING',
      [key, JSON.stringify(value), now],
    )
  const { id } = requireBusinessProfile(db)
  const { allowNegativeStock, receiptFooter } = plan.profile
  // With neither field planned, the profile row keeps even its updated_at.
  if (allowNegativeStock === undefined && receiptFooter === undefined) return
  updateRows(
    db,
    'business_profile',
    { allow_negative_stock: allowNegativeStock, receipt_footer: receiptFooter, updated_at: now },
    'id = ?',
    [id],
  )
}
