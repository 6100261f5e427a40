import { type AppDatabase, inTransaction } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { currentMemberKind } from '../../group/group-kind'
import { requireVivovManage } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import { compareNatural } from '../../shared/text'
import { existingMemberCodes, houseCode, parseHouseCode } from './member-codes'
import { saveVivovMember } from './save-member'

const MOST_HOUSES = 200
const HIGHEST_NUMBER = 9999

/** A block of houses, as an officer thinks of it: from 1 to 20, without 4 and 13, and 12A too. */
export interface HouseRange {
  /** Empty for houses without a block. */
  block: string
  first: number
  last: number
  /** Numbers that don't exist. */
  missing?: readonly string[]
  /** Numbers with a letter. */
  lettered?: readonly string[]
}

export interface HouseCodeExpansion {
  /** As people count. */
  codes: string[]
  /** Those among them that are registered. */
  existing: string[]
  /** Why there are none. */
  error?: string
}

const errors = {
  block: 'Nama blok paling banyak 4 huruf atau angka, mis. C atau A1',
  blockForm: 'Nama blok ditulis huruf dulu, lalu paling banyak 2 angka, mis. C atau A1',
  range: 'Nomor rumah dari 1 sampai 9999, dan "sampai" tidak lebih kecil dari "dari"',
  tooMany: `Paling banyak ${MOST_HOUSES} rumah sekali tambah. Tambah per blok saja.`,
}

/** What `addHousesInBatch` would do, for the form to show while the officer types. */
export function previewBulkHouses(context: ServiceContext, range: HouseRange): HouseCodeExpansion {
  requireVivovManage(context)
  return expandHouseCodes(range, existingMemberCodes(context.db))
}

export function expandHouseCodes(range: HouseRange, registered: ReadonlySet<string>): HouseCodeExpansion {
  const { first, last, missing = [], lettered = [] } = range
  const block = range.block.toUpperCase().replace(/[^A-Z0-9]/g, '')
  const codeOf = (number: string) => houseCode(block ? [block, number] : [number])
  if (block.length > 4) return refused(errors.block)
  // A house must be found again by its code as people type it.
  if (parseHouseCode(codeOf('1')) !== codeOf('1')) return refused(errors.blockForm)
  if (!(first >= 1 && last >= first && last <= HIGHEST_NUMBER)) return refused(errors.range)
  const codes = new Set<string>()
  for (let number = first; number <= last; number++) codes.add(codeOf(String(number)))
  for (const number of houseNumbers(missing)) codes.delete(codeOf(number))
  for (const number of houseNumbers(lettered)) codes.add(codeOf(number))
  if (codes.size > MOST_HOUSES) return refused(errors.tooMany)
  return {
    codes: [...codes].sort(compareNatural),
    existing: [...codes].filter(code => registered.has(code)).sort(compareNatural),
  }
}

const refused = (error: string): HouseCodeExpansion => ({ codes: [], existing: [], error })

const houseNumbers = (typed: readonly string[]): string[] =>
  typed.map(text => text.trim()).filter(text => /^\d{1,4}[A-Z]?$/i.test(text))

export interface HouseBatch extends HouseRange {
  firstBilledMonth?: string | null
  /** None for the class that fits. */
  classId?: string | null
}

/** Adds those that aren't registered yet, all or none; answers their ids. */
export function addHousesInBatch(context: ServiceContext, batch: HouseBatch): string[] {
  requireVivovManage(context)
  const { db } = context
  if (currentMemberKind(db) !== 'RUMAH')
    throw newInvalidError('Tambah sekaligus per blok hanya untuk kelompok Lingkungan')
  const codes = newHouseCodes(db, batch)
  const { classId, firstBilledMonth } = batch
  return inTransaction(db, () =>
    codes.map((code, index) => {
      context.progress(index, codes.length)
      return saveVivovMember(context, { classId, firstBilledMonth }, code)
    }),
  )
}

function newHouseCodes(db: AppDatabase, range: HouseRange): string[] {
  const { codes, existing, error } = expandHouseCodes(range, existingMemberCodes(db))
  if (error) throw newInvalidError(error)
  const added = codes.filter(code => !existing.includes(code))
  if (added.length === 0) throw newInvalidError('Semua rumah ini sudah terdaftar')
  return added
}
