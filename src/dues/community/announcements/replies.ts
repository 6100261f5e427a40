import { type AppDatabase, queryAll } from '../../../core/database'
import { inBooksOf } from '../../../core/device-location'
import { compareByCodeUnits } from '../../../shared/text'
import { loadVivovMembers, type VivovMember } from '../../members/members'
import { isTargeted } from '../campaigns/campaigns'
import type { AnnouncementTarget, VivovAnnouncement } from './announcements'

/** An emergency asks for an answer (`HELP`, `SAFE`); other announcements only want to be `OPENED`. */
export type RecipientReplyState = 'HELP' | 'NONE' | 'SAFE' | 'OPENED'

export interface RecipientReply {
  member: VivovMember
  state: RecipientReplyState
}

/** As the members are now, and as people count their codes. */
export const announcementRecipients = (db: AppDatabase, target: AnnouncementTarget): VivovMember[] =>
  loadVivovMembers(db, { status: 'AKTIF' }).filter(member => isRecipient(member, target))

function isRecipient(
  member: VivovMember,
  { mode, blocks, classes, members = [] }: AnnouncementTarget,
): boolean {
  if (mode === 'RUMAH') return members.includes(member.id)
  return member.occupancy !== 'KOSONG' && isTargeted(member, { mode, blocks, classes })
}

const urgency: Record<RecipientReplyState, number> = { HELP: 0, NONE: 1, SAFE: 2, OPENED: 2 }

/**
 * Every recipient in the group that announced it: who needs help first, the longest waiting on top, then who hasn't
 * answered.
 */
export function announcementResponses(db: AppDatabase, announcement: VivovAnnouncement): RecipientReply[] {
  const replies = lastReplies(db, announcement)
  return inBooksOf(db, announcement.locationId, () => announcementRecipients(db, announcement.target))
    .map(member => ({ member, ...(replies.get(member.id) ?? { state: 'NONE' as const, since: '' }) }))
    .sort((a, b) => urgency[a.state] - urgency[b.state] || compareByCodeUnits(a.since, b.since))
}

export const countReplies = (replies: readonly RecipientReply[], wanted: RecipientReplyState): number =>
  replies.filter(({ state }) => state === wanted).length

/** By member. A later answer replaces an earlier one; merely opening the page again erases none. */
function lastReplies(db: AppDatabase, { id, level }: VivovAnnouncement) {
  const acknowledgements = queryAll<{ member_id: string; kind: string; at: string }>(
    db,
    `SELECT member_id, kind, at FROM vivov_announcement_acks
     WHERE announcement_id = ? AND deleted_at IS NULL AND member_id IS NOT NULL ORDER BY at, id`,
    [id],
  )
  const replies = new Map<string, { state: RecipientReplyState; since: string }>()
  for (const { member_id, kind, at } of acknowledgements) {
    if (level !== 'DARURAT') replies.set(member_id, { state: 'OPENED', since: '' })
    else if (kind === 'AMAN') replies.set(member_id, { state: 'SAFE', since: '' })
    else if (kind === 'BUTUH_BANTUAN') replies.set(member_id, { state: 'HELP', since: at })
  }
  return replies
}
