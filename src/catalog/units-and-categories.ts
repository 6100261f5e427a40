/*
 * Creates units and categories for users who may manage the catalog. Both functions check
 * permission, then trim and measure the typed text, then look for a duplicate, insert the row and
 * log it in one transaction. Capitals do not make a code or name different, and a deleted row does
 * not block its reuse.
 */
import { insertAuditLog } from '../core/audit-log'
import { insertRow, inTransaction, queryOne } from '../core/database'
import { newId } from '../core/ids'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { AppError, newInvalidError } from '../shared/errors'

export const LONGEST_UNIT_CODE = 10

export interface UnitInput {
  code: string
  name: string
  /** Whether half of one can be had. */
  fractional: boolean
}

/** Answers its id. */
export function createUnit(context: ServiceContext, unit: UnitInput): string {
  requirePermission(context, 'catalog.manage')
  const { db, user } = context
  const { fractional } = unit
  const name = checkLength('Nama satuan', unit.name, 40)
  // Lower case is what gets stored, so " KRG " becomes "krg" and a later "krg" is a duplicate.
  const code = checkLength('Kode satuan', unit.code.toLowerCase(), LONGEST_UNIT_CODE)
  return inTransaction(db, () => {
    // Shares the transaction with the insert, so that the answer still holds when the row is
    // written.
    if (queryOne(db, 'SELECT 1 FROM units WHERE lower(code) = ? AND deleted_at IS NULL', [code]))
      throw newInvalidError('Kode satuan sudah dipakai')
    const id = newId()
    const now = nowIso()
    insertRow(db, 'units', {
      id,
      name,
      code,
      fractional: Number(fractional),
      created_at: now,
      updated_at: now,
    })
    insertAuditLog(db, user.id, 'CREATE', 'units', { entityId: id, after: { name, code, fractional } })
    return id
  })
}

/** Answers its id. */
export function createCategory(context: ServiceContext, typedName: string): string {
  requirePermission(context, 'catalog.manage')
  const { db, user } = context
  const name = checkLength('Nama kategori', typedName, 60)
  return inTransaction(db, () => {
    // The row keeps the capitals as typed, so both sides are lowered for the comparison.
    if (queryOne(db, 'SELECT 1 FROM categories WHERE lower(name) = lower(?) AND deleted_at IS NULL', [name]))
      throw newInvalidError('Nama kategori sudah dipakai')
    const id = newId()
    const now = nowIso()
    insertRow(db, 'categories', { id, name, created_at: now, updated_at: now })
    insertAuditLog(db, user.id, 'CREATE', 'categories', { entityId: id, after: { name, parentId: null } })
    return id
  })
}

/**
 * Measures after trimming: ten letters with spaces around them still pass a limit of 10, and
 * spaces alone count as missing.
 */
function checkLength(label: string, typed: string, longest: number): string {
  const text = typed.trim()
  if (text === '') throw new AppError('VALIDATION', `${label} wajib diisi`)
  if (text.length > longest) throw new AppError('VALIDATION', `${label} maksimal ${longest} karakter`)
  return text
}
