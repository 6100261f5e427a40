import { type AppDatabase, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { newInvalidError } from '../../shared/errors'
import { type MemberStatus, type Occupancy, occupancy as occupancies } from '../../shared/labels/members'
import { rejectNik } from '../../shared/nik'
import { trimToNull } from '../../shared/text'
import { getMemberClass } from './fees/classes'
import { parseHouseCode } from './member-codes'
import { type BillTo, defaultPayerName } from './members'

/** A member as an officer types it, or as a list or file brings it. Whatever isn't given gets what fits. */
export interface MemberDraft {
  /** Houses only: persons get theirs. */
  code?: string | null
  name?: string | null
  phone?: string | null
  classId?: string | null
  occupancy?: string | null
  billTo?: string | null
  note?: string | null
  /** New members only. */
  firstBilledMonth?: string | null
}

export function checkHouseCode(typed: string | null | undefined): string {
  const code = parseHouseCode(typed)
  if (code) return code
  const written = trimToNull(typed)
  if (!written) throw newInvalidError('Isi nomor rumah, mis. C-12')
  throw newInvalidError(`Nomor rumah "${written}" tidak dikenali. Tulis seperti C-12.`)
}

/** The rule of `existingMemberCodes` for one code. No index ignores case: it isn't for each row of a long file. */
export function requireFreeCode(db: AppDatabase, code: string, exceptMemberId?: string): void {
  const holder = queryOne<{ status: MemberStatus }>(
    db,
    'SELECT status FROM vivov_members WHERE location_id = ? AND code = ? COLLATE NOCASE AND id IS NOT ?',
    [requireStoreLocationId(db), code, exceptMemberId ?? null],
  )
  if (holder) throw newInvalidError(codeTakenText(code, holder.status))
}

/** A house that people left waits for the next ones, who are noted there. The board hides it until it is asked for. */
export const codeTakenText = (code: string, status: MemberStatus): string =>
  status === 'AKTIF'
    ? `${code} sudah terdaftar`
    : `${code} sudah terdaftar, tetapi tidak aktif. Ada warga baru? Centang "Tampilkan yang pindah / berhenti", buka ${code}, lalu pakai "Warga baru".`

/** The payer of a house without a name is called after the house. */
export function checkName(typed: string | null | undefined, houseCode: string | undefined): string {
  const name = trimToNull(typed) ?? (houseCode && defaultPayerName(houseCode))
  if (!name) throw newInvalidError('Nama anggota wajib diisi')
  return name
}

export function checkNote(typed: string | null | undefined): string | null {
  rejectNik(typed)
  return trimToNull(typed)
}

export function checkOccupancy(code: string): Occupancy {
  const known = occupancies.find(entry => entry.code === code)
  if (!known) throw newInvalidError('Status rumah tidak dikenal')
  return known.code
}

export function checkBillTo(code: string): BillTo {
  if (code !== 'PEMILIK' && code !== 'PENYEWA') throw newInvalidError('Ditagih ke tidak dikenal')
  return code
}

export function checkClass(db: AppDatabase, id: string | null | undefined): string | null {
  if (id && !getMemberClass(db, id)) throw newInvalidError('Golongan tidak dikenal')
  return id ?? null
}
