import { type AppDatabase, queryAll } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { duesTitle } from '../../group/group-kind'
import { loadDuesSettings } from '../../group/settings'
import { formatBillPeriod } from '../../shared/bill-periods'
import { incomeKinds } from '../../shared/labels/cashbook'
import { worshipWords } from '../../shared/labels/group'
import { labelOf } from '../../shared/labels/label-of'

/** Gives the title under which the cash book shows money of a purpose. */
export function cashBookTitles(db: AppDatabase): (feeCode: string | null) => string {
  const location = [requireStoreLocationId(db)]
  const dues = duesTitle(db)
  const titles = new Map<string | null, string>()
  const campaigns = 'SELECT code, name FROM vivov_campaigns WHERE location_id = ? AND deleted_at IS NULL'
  for (const { code, name } of queryAll<{ code: string; name: string }>(db, campaigns, location))
    titles.set(formatBillPeriod({ kind: 'campaign', code }), name)
  const fees = 'SELECT code FROM vivov_fee_catalog WHERE location_id = ? AND deleted_at IS NULL'
  for (const { code } of queryAll<{ code: string }>(db, fees, location)) titles.set(code, dues)

  return feeCode => {
    const known = titles.get(feeCode)
    if (known !== undefined) return known
    const title = fixedTitle(db, feeCode ?? '') ?? dues
    titles.set(feeCode, title)
    return title
  }
}

function fixedTitle(db: AppDatabase, feeCode: string): string | undefined {
  if (feeCode.startsWith('IN:')) return incomeKindLabel(feeCode.slice(3))
  if (feeCode.startsWith('BOX:')) return boxGiftTitle(db, feeCode.slice(4))
  return feeCode.startsWith('ARISAN:') ? 'Setoran arisan' : undefined
}

const incomeKindLabel = (code: string): string => labelOf(incomeKinds, code, 'Uang masuk lain')

/** What a congregation calls its kind of gift: "Infaq Jumat". */
const boxGiftTitle = (db: AppDatabase, boxCode: string): string =>
  `${worshipSettings(db).gift} ${boxWords[boxCode] ?? boxCode.toLowerCase()}`

const boxWords: Readonly<Record<string, string>> = {
  JUMAT: 'Jumat',
  KELILING: 'kotak keliling',
  HARIAN: 'harian',
  KENCLENG: 'kencleng',
  IBADAH_MINGGU: 'ibadah Minggu',
}

export function worshipSettings(db: AppDatabase) {
  const { worship } = loadDuesSettings(db)
  return worshipWords.find(({ code }) => code === worship)!
}
