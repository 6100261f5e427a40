import { type AppDatabase, inTransaction, queryAll, reviseRow } from '../../core/database'
import { todayKeyInZone } from '../../group/settings'
import { continueSchedule, endSchedule } from '../members/member-end'

/**
 * Two phones can note apart who lives in a house, and its rows are merged one by one. The house itself tells which of them
 * holds: whoever lives there is billed, and is the only main contact.
 */
export function followResidents(db: AppDatabase): void {
  const schedules = queryAll<{
    id: string
    memberId: string
    startOn: string
    payer: string
    leftOn: string | null
  }>(
    db,
    `SELECT s.id, m.id AS memberId, s.start_on AS startOn, m.customer_id AS payer, iif(m.status = 'AKTIF', NULL, m.left_on) AS leftOn
     FROM vivov_members m JOIN bill_schedules s ON s.id = m.schedule_id
     WHERE m.deleted_at IS NULL AND (m.status = 'AKTIF' OR m.left_on IS NOT NULL)
       AND (s.customer_id <> m.customer_id OR (m.status = 'AKTIF') <> (s.end_on IS NULL))`,
  )
  const contacts = queryAll<{ id: string }>(
    db,
    `SELECT other.id FROM vivov_members m
     JOIN vivov_member_contacts k ON k.member_id = m.id AND k.customer_id = m.customer_id
     JOIN vivov_member_contacts other ON other.member_id = m.id
       AND (other.customer_id <> m.customer_id OR other.created_at < k.created_at)
     WHERE k.role = 'UTAMA' AND k.to_on IS NULL AND k.deleted_at IS NULL
       AND other.role = 'UTAMA' AND other.to_on IS NULL AND other.deleted_at IS NULL`,
  )
  if (schedules.length + contacts.length === 0) return
  inTransaction(db, () => {
    for (const { id, memberId, startOn, payer, leftOn } of schedules) {
      reviseRow(db, 'bill_schedules', id, { customer_id: payer })
      if (leftOn) endSchedule(db, memberId, leftOn)
      else continueSchedule(db, id, startOn.slice(0, 7))
    }
    for (const { id } of contacts) reviseRow(db, 'vivov_member_contacts', id, { to_on: todayKeyInZone(db) })
  })
}
