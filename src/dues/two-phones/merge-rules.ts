/*
 * Answers for the dues what the sync asks about rows that two phones wrote apart. Rival acts and
 * joined terms are left to their own modules, while a member whose code is already in use gets a
 * new one here, together with the schedule and bills that carry it.
 */
import type { MergeRules } from '../../app/sync-service'
import { redraftBills } from '../../billing/schedules/schedule-runs'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, queryOne, reviseRow } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { existingMemberCodes, nextPersonCodes, splitHouseCode } from '../members/member-codes'
import { isDefaultPayerName } from '../members/members'
import { joinDecisions } from './joined-terms'
import { withdrawRivals } from './rival-acts'

/** What the dues know about two versions of their rows. */
export const duesMergeRules: MergeRules = {
  withdrawRivals,
  // The value becomes text before the test, so a null is compared as the word "null".
  isPlaceholder: (table, column, value) =>
    table === 'customers' && column === 'name' && isDefaultPayerName(String(value)),
  recodeMember,
  joinDecisions,
}

/**
 * The member must exist, as the row is used without a check.
 */
function recodeMember(db: AppDatabase, id: string): void {
  const member = queryOne<Row<'vivov_members'>>(db, 'SELECT * FROM vivov_members WHERE id = ?', [id])!
  const taken = existingMemberCodes(db, member.location_id ?? undefined)
  const isHouse = member.kind === 'RUMAH'
  const code = isHouse ? firstFreeHouseCode(member.code, taken) : nextPersonCodes(taken, 1)[0]
  reviseRow(db, 'vivov_members', id, { code, ...(isHouse && splitHouseCode(code)) })
  if (member.schedule_id) {
    // Comes before the redraft, so that the bills are drawn from the new code.
    reviseRow(db, 'bill_schedules', member.schedule_id, { number_base: code })
    redraftBills(db, member.schedule_id)
  }
  insertAuditLog(db, undefined, 'UPDATE', 'vivov_members', {
    entityId: id,
    before: { code: member.code },
    after: { code },
    note: 'Sudah dipakai di HP lain',
  })
}

/** The house next to C-5, or to C-5A, is C-5B. */
function firstFreeHouseCode(code: string, taken: ReadonlySet<string>): string {
  // Drops a letter only after a digit: C-5A gives C-5.
  const stem = code.replace(/(?<=\d)[A-Z]$/, '')
  const free = [...'BCDEFGHIJKLMNOPQRSTUVWXYZ'].map(letter => stem + letter).find(next => !taken.has(next))
  // With B to Z all taken, C-5 goes on as C-5ZZ, whose last letter follows no digit and so stays;
  // C-5ZZB is tried next.
  return free ?? firstFreeHouseCode(`${stem}ZZ`, taken)
}
