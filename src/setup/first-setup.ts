import { insertAuditLog } from '../core/audit-log'
import { editionConfig } from '../core/config'
import { type AppDatabase, insertRow, inTransaction, queryOne, reviseRow, reviseRows } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import type { Row } from '../core/schema/rows'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { fundIdFor, seedDefaultFunds } from '../dues/ledger/funds'
import { memberClassIdFor, seedDefaultMemberClasses } from '../dues/members/fees/classes'
import {
  applyDueDayToMembers,
  applyFeeChangeToMembers,
  feeIdFor,
  listFeeCatalog,
  startAfterChange,
} from '../dues/members/fees/fees'
import { beginWith, startOfGroup } from '../dues/members/fees/group-start'
import { addHousesInBatch, type HouseRange } from '../dues/members/house-batch'
import { defaultFirstBilledMonth } from '../dues/members/members'
import { currentGroupKind, currentMemberKind, isArisanGroupLocation } from '../group/group-kind'
import { nextSort } from '../group/next-sort'
import { requireVivovManage } from '../group/rights'
import { type DuesSettings, loadDuesSettings, saveDuesSettings } from '../group/settings'
import { newInvalidError } from '../shared/errors'

/** What the officers tell of a new group before its first bills. */
export interface VivovSetupInput {
  address: string
  area: string
  fees: readonly FeeSelection[]
  /** Neighbourhoods only. */
  houses: readonly HouseRange[]
  /** The first month that is billed. */
  startMonth: string
  dueDay?: number
}

export interface FeeSelection {
  /** Of one of the kind's templates. */
  code: string
  /** Whole rupiah by the code of the default class. */
  prices: Readonly<Record<string, number>>
}

/** Whether there is something to bill; until then, the home asks for it. */
export function isGroupSetUp(db: AppDatabase): boolean {
  const { setUpAt, arisanGroup } = loadDuesSettings(db)
  if (!isArisanGroupLocation(db)) return setUpAt !== undefined || listFeeCatalog(db).length > 0
  if (arisanGroup?.setUpAt !== undefined) return true
  const sql = 'SELECT id FROM vivov_arisans WHERE deleted_at IS NULL AND location_id = ? LIMIT 1'
  return queryOne(db, sql, [requireStoreLocationId(db)]) !== undefined
}

/** Can be run again: it adds what is missing and writes the chosen fees anew. Answers the ids of the new houses. */
export function runVivovSetup(context: ServiceContext, input: VivovSetupInput): string[] {
  requireVivovManage(context)
  const { dueDay, fees, houses, startMonth } = input
  if (dueDay !== undefined && !(dueDay >= 1 && dueDay <= 28))
    throw newInvalidError('Jatuh tempo dari tanggal 1 sampai 28')
  const { db, user } = context
  return inTransaction(db, () => {
    const isFirst = !isGroupSetUp(db)
    const locationId = requireStoreLocationId(db)
    const kind = currentGroupKind(db)
    seedDefaultMemberClasses(db, locationId, kind)
    seedDefaultFunds(db, locationId, kind)
    renameDefaultCashAccounts(db)
    const movesDueDay = dueDay !== undefined && dueDay !== loadDuesSettings(db).dueDay
    saveSetupSettings(db, {
      address: input.address.trim() || undefined,
      area: input.area.trim() || undefined,
      dueDay,
    })
    // Later the officer is asked from when a new fee is billed, as after every change of the fees; and prices that
    // were put off, or dated later, go on waiting.
    if (fees.length > 0) applyFeeTemplates(context, fees)
    if (isFirst && fees.length > 0) applyFeeChangeToMembers(context, startMonth)
    // Nobody chose a month for the houses of earlier lists: each begins with the one after its list.
    const before = [startOfGroup(db), isFirst ? defaultFirstBilledMonth(db) : ''].sort()[1]
    // The first set-up also brings earlier houses to its month: their fees would stay behind when it is put right.
    if (isFirst || movesDueDay || startMonth !== before) beginWith(context, startMonth, before)
    if (movesDueDay) applyDueDayToMembers(context, startMonth)
    const ids =
      currentMemberKind(db) === 'RUMAH'
        ? houses.flatMap(range => addHousesInBatch(context, { ...range, firstBilledMonth: startMonth }))
        : []
    insertAuditLog(db, user.id, 'VIVOV_SETUP', 'vivov', {
      after: { fees: fees.length, houses: ids.length },
    })
    return ids
  })
}

/** The arisan of a group leaves the address and the due day of the group alone. */
function saveSetupSettings(db: AppDatabase, patch: Partial<DuesSettings>): void {
  const setUpAt = nowIso()
  const { arisanGroup } = loadDuesSettings(db)
  if (arisanGroup && isArisanGroupLocation(db))
    saveDuesSettings(db, { arisanGroup: { ...arisanGroup, setUpAt } })
  else saveDuesSettings(db, { ...patch, setUpAt })
}

/** A group has no till: its treasurer holds the cash. */
function renameDefaultCashAccounts(db: AppDatabase): void {
  for (const [from, to] of [
    ['Laci Kasir', 'Tunai Bendahara'],
    ['Rekening Bank', 'Rekening kelompok'],
  ])
    reviseRows(db, 'cash_accounts', { name: to }, 'name = ? AND deleted_at IS NULL', [from])
}

function applyFeeTemplates({ db, user }: ServiceContext, selections: readonly FeeSelection[]): void {
  const locationId = requireStoreLocationId(db)
  const templates = editionConfig.feeTemplates[currentGroupKind(db)]
  for (const { code, prices } of selections) {
    const template = templates.find(candidate => candidate.code === code)
    if (!template) throw newInvalidError(`Templat vivov ${code} tidak dikenal`)
    const pricesByClass = Object.entries(prices).map(([classCode, price]) => [
      memberClassIdFor(locationId, classCode),
      price,
    ])
    const id = feeIdFor(locationId, code)
    const stored = queryOne<Row<'vivov_fee_catalog'>>(db, 'SELECT * FROM vivov_fee_catalog WHERE id = ?', [
      id,
    ])
    const now = nowIso()
    const values = {
      label: template.label,
      purpose: template.purpose,
      mandatory: template.mandatory,
      prices_json: JSON.stringify(Object.fromEntries(pricesByClass)),
      cycle_json: JSON.stringify(template.cycle),
      fund_id: fundIdFor(locationId, template.fund),
      start_period: startAfterChange(stored, template.cycle),
      active: true,
      updated_at: now,
    }
    if (stored) {
      reviseRow(db, 'vivov_fee_catalog', id, { ...values, deleted_at: null })
    } else {
      const sort = nextSort(db, 'vivov_fee_catalog', locationId)
      insertRow(db, 'vivov_fee_catalog', {
        id,
        location_id: locationId,
        code,
        ...values,
        sort,
        created_at: now,
      })
    }
  }
  insertAuditLog(db, user.id, 'VIVOV_FEE_TEMPLATES', 'vivov_fee_catalog', {
    after: { codes: selections.map(({ code }) => code) },
  })
}
