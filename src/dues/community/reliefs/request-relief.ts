/*
 * Checks a request for a relief and stores it as waiting. The checks run from the officer's right
 * through member, fee, size and reason to the months, and the first that fails throws before
 * anything is written. The two helpers for size and months return just the columns to store, which
 * are spread into the new row.
 */
import { insertAuditLog } from '../../../core/audit-log'
import { type AppDatabase, insertRow, inTransaction } from '../../../core/database'
import { newId } from '../../../core/ids'
import type { ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import { requireVivovManage } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { newInvalidError } from '../../../shared/errors'
import { reliefSettings } from '../../../shared/labels/community'
import { rejectNik } from '../../../shared/nik'
import { isWholeBetween } from '../../../shared/numbers'
import { addMonthsToKey, nextMonthKey } from '../../../shared/periods'
import { listFeeCatalog } from '../../members/fees/fees'
import { getVivovMember } from '../../members/members'
import type { ReliefForm } from './reliefs'

/**
 * Comes from the form as it was filled in: it may carry both `amount` and `bps`, whatever the form
 * of relief.
 */
export interface ReliefRequest {
  memberId: string
  feeCode: string
  form: ReliefForm
  reason: string
  /** Rupiah each month, for "AMOUNT". */
  amount?: number
  /** Hundredths of a percent, for "PERCENT". */
  bps?: number
  /** Next month when left out. */
  fromPeriod?: string
  /** After the usual number of months when left out. */
  untilPeriod?: string
  /** It runs until somebody ends it. */
  openEnded?: boolean
}

/** It waits for the chair, and changes no bill until then; answers its id. */
export function requestVivovRelief(context: ServiceContext, request: ReliefRequest): string {
  requireVivovManage(context)
  const { db, user } = context
  const { memberId, feeCode, form } = request
  const member = getVivovMember(db, memberId)
  // A member who is no longer active gets no new relief.
  if (member.status !== 'AKTIF') throw newInvalidError(`${member.code} sudah tidak aktif`)
  if (!listFeeCatalog(db).some(({ code }) => code === feeCode))
    throw newInvalidError('Jenis vivov tidak dikenal')
  const size = checkedSize(request)
  const reason = request.reason.trim()
  // Measured after trimming, so spaces don't count towards the three characters.
  if (reason.length < 3) throw newInvalidError('Isi alasan keringanan')
  // Refuses a reason that contains a resident's identity number, before it can be stored.
  rejectNik(reason)
  const months = checkedMonths(db, request)
  const id = newId()
  const now = nowIso()
  // The row and its log entry belong together. The log names member, fee and form but leaves out
  // the reason, which not every officer may see.
  return inTransaction(db, () => {
    insertRow(db, 'vivov_reliefs', {
      id,
      member_id: memberId,
      fee_code: feeCode,
      mode: form,
      ...size,
      ...months,
      reason,
      requested_by: user.id,
      status: 'MENUNGGU',
      created_at: now,
      updated_at: now,
    })
    insertAuditLog(db, user.id, 'VIVOV_RELIEF_REQUEST', 'vivov_reliefs', {
      entityId: id,
      after: { member: member.code, fee: feeCode, mode: form },
    })
    return id
  })
}

/** Only the number that belongs to the form is kept. */
function checkedSize({ form, amount = 0, bps = 0 }: ReliefRequest): { amount_idr?: number; bps?: number } {
  switch (form) {
    case 'FREE':
      return {}
    case 'AMOUNT':
      // An amount left out counts as 0 and is refused here, as is a fraction of a rupiah.
      if (!isWholeBetween(amount, 1)) throw newInvalidError('Isi potongan rupiah')
      return { amount_idr: amount }
    case 'PERCENT':
      // 10,000 hundredths make 100%, the whole fee.
      if (!isWholeBetween(bps, 1, 10_000)) throw newInvalidError('Potongan persen dari 1 sampai 100')
      return { bps }
    // The type rules this out, but a call from a page can still bring another value.
    default:
      throw newInvalidError('Bentuk keringanan tidak dikenal')
  }
}

function checkedMonths(db: AppDatabase, { fromPeriod, untilPeriod, openEnded }: ReliefRequest) {
  const first = requireMonth(fromPeriod ?? nextMonthKey(presentMonth(db)))
  // Leaves out the last month, even if one was given; a relief without one runs until it is ended.
  if (openEnded) return { from_period: first }
  // One less, because the first month counts too: six months from 2025-06 end in 2025-11.
  const last = requireMonth(untilPeriod ?? addMonthsToKey(first, reliefSettings.defaultMonths - 1))
  // Comparing as text is right because `requireMonth` has made both keys year first, with
  // two-digit months. Equal keys pass, for a relief of one month.
  if (last < first) throw newInvalidError('Bulan akhir tidak boleh sebelum bulan mulai')
  return { from_period: first, until_period: last }
}

function requireMonth(key: string): string {
  // Takes 2025-12, refuses 2025-13 and 2025-6.
  if (!/^\d{4}-(0[1-9]|1[0-2])$/.test(key)) throw newInvalidError('Bulan keringanan tidak valid')
  return key
}
