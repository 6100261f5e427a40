import { type AppDatabase, queryAll } from '../../../../core/database'
import type { ServiceContext } from '../../../../core/service-context'
import type { OfficerRecord } from '../../../../group/officers'
import { canManageOfficers } from '../../../../group/rights'
import { todayKeyInZone } from '../../../../group/settings'
import { addDaysToKey } from '../../../../shared/dates'
import { personNameKey } from '../../../../shared/text'

/*
 * Once the books are handed over, the bills still name the old treasurer's bank account, and the new one can't sign in. If
 * the old one has moved away with the owner's PIN, nobody can ever change that.
 */

/** For whoever can see to it. */
export function newTreasurersNeeds(context: ServiceContext, name: string): string | undefined {
  if (!canManageOfficers(context)) return undefined
  return [
    hasAccount(context.db, name) ? `Periksa akun ${name}` : `Buatkan akun untuk ${name}`,
    ' di Akun masuk & PIN, dan periksa Rekening & QRIS. Peran Bendahara tidak bisa mengganti rekening, memberi PIN, ',
    'membatalkan pembayaran, atau membagikan backup: untuk itu pilih Pemilik.',
    context.user.systemRole === 'OWNER' ? '' : ' Peran itu hanya bisa diberi oleh Pemilik.',
  ].join('')
}

/** A treasurer without an account. Some never need one, so nobody is reminded for longer than a month. */
export const isTreasurerToEquip = (
  db: AppDatabase,
  { name, position, userId, fromOn }: OfficerRecord,
): boolean =>
  position === 'BENDAHARA' &&
  !userId &&
  (fromOn ?? '') > addDaysToKey(todayKeyInZone(db), -30) &&
  !hasAccount(db, name)

/** "Dewi" has the one of "Bu Dewi Lestari", but not that of "Dewinta". */
function hasAccount(db: AppDatabase, name: string): boolean {
  const words = (text: string) => ` ${personNameKey(text)} `
  return queryAll<{ name: string }>(
    db,
    'SELECT name FROM users WHERE active = 1 AND deleted_at IS NULL',
  ).some(account => words(account.name).includes(words(name)) || words(name).includes(words(account.name)))
}
