import { type AppDatabase, insertRow, queryOne } from '../../../core/database'
import { newId } from '../../../core/ids'
import { getSetting, putSetting } from '../../../core/settings'
import { nowIso } from '../../../core/time'
import { newInvalidError } from '../../../shared/errors'

export interface FnbSettings {
  serviceChargeBps: number
  printTickets: boolean
  serviceChargeVariantId: string | null
  /** After so long an order turns yellow in the kitchen, and then red. */
  kitchenWarnMinutes: number
  kitchenLateMinutes: number
}

const stored = (db: AppDatabase, key: 'fnb' | 'fnb.device' | 'pos') =>
  getSetting<Partial<FnbSettings> | null>(db, key) ?? {}

export function loadFnbSettings(db: AppDatabase): FnbSettings {
  const fnb = stored(db, 'fnb')
  return {
    serviceChargeBps: Math.trunc(fnb.serviceChargeBps ?? stored(db, 'pos').serviceChargeBps ?? 0),
    printTickets: stored(db, 'fnb.device').printTickets ?? fnb.printTickets ?? true,
    serviceChargeVariantId: fnb.serviceChargeVariantId ?? null,
    kitchenWarnMinutes: Math.trunc(fnb.kitchenWarnMinutes ?? 10),
    kitchenLateMinutes: Math.trunc(fnb.kitchenLateMinutes ?? 20),
  }
}

/** Whether tickets are printed is each device's own choice: it leaves the shared settings with the first save. */
function saveFnbSettingsPatch(db: AppDatabase, serviceChargeVariantId: string): void {
  const { kitchenWarnMinutes, kitchenLateMinutes, printTickets } = loadFnbSettings(db)
  if (kitchenWarnMinutes >= kitchenLateMinutes)
    throw newInvalidError('Batas merah harus lebih lama dari batas kuning')
  const { printTickets: wasShared, ...shared } = stored(db, 'fnb')
  const now = nowIso()
  putSetting(db, 'fnb', { ...shared, serviceChargeVariantId }, now)
  if (wasShared != null) putSetting(db, 'fnb.device', { ...stored(db, 'fnb.device'), printTickets }, now)
}

/** What carries the service charge as a line of a sale; made when it is first needed. */
export function ensureServiceChargeVariant(db: AppDatabase): string {
  const known = loadFnbSettings(db).serviceChargeVariantId
  if (known && queryOne(db, 'SELECT id FROM item_variants WHERE id = ?', [known])) return known
  const [itemId, id, now] = [newId(), newId(), nowIso()]
  const hidden = { archived: true, created_at: now, updated_at: now }
  const name = 'Biaya layanan (service charge)'
  saveFnbSettingsPatch(db, id)
  insertRow(db, 'items', {
    id: itemId,
    name,
    item_type: 'NON_STOCKED',
    taxable: true,
    station: 'NONE',
    ...hidden,
  })
  insertRow(db, 'item_variants', { id, item_id: itemId, name: '', is_default: true, ...hidden })
  return id
}
