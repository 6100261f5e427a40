import type { AppDatabase } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { currentGroupKind } from '../../group/group-kind'
import { loadDuesSettings } from '../../group/settings'
import { groupKindEntry } from '../../shared/group-kinds'

export interface BillingWords {
  payer: string
  /** None where members aren't houses: their bills aren't grouped. */
  block: string | null
  /** Shown for a month that has no bills yet. */
  draftNote: string
}

/** The words of the bill screens that vary by kind of group. */
export function billingWords({ db }: ServiceContext): BillingWords {
  const { words, memberKind } = groupKindEntry(currentGroupKind(db))
  const houses = memberKind === 'RUMAH'
  return {
    payer: words.payer,
    block: houses ? words.block : null,
    draftNote: `Draf dibuat otomatis ${draftDay(db)} untuk semua ${houses ? 'rumah' : 'anggota'} aktif.`,
  }
}

function draftDay(db: AppDatabase): string {
  const { dueDay, draftDaysBefore } = loadDuesSettings(db)
  return dueDay > draftDaysBefore
    ? `tanggal ${dueDay - draftDaysBefore}`
    : `${draftDaysBefore} hari sebelum jatuh tempo`
}
