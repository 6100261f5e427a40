import { queryAll, queryOne } from '../../../../core/database'
import { requireStoreLocationId } from '../../../../core/device-location'
import type { ServiceContext } from '../../../../core/service-context'
import { servedBlocks } from '../../../../group/collector-blocks'
import { groupKindWords } from '../../../../group/group-kind'
import { announcementLevels, announcementTemplates } from '../../../../shared/labels/community'
import {
  canPostAnnouncement,
  listVivovAnnouncements,
  loadAnnouncement,
  quickEmergencyAnnouncement,
  requireAnnouncer,
} from '../announcements'
import { announcementGroupText, canFollowUp } from '../follow-up'
import { announcementRecipients, announcementResponses, countReplies } from '../replies'

export const loadAnnouncementList = (context: ServiceContext) => ({
  announcements: listVivovAnnouncements(context.db).map(({ id, level, title, isActive }) => ({
    id,
    level,
    title,
    isActive,
  })),
  canPost: canPostAnnouncement(context, 'DARURAT'),
})

/** Plain news doesn't crowd the home. */
export const loadAnnouncementCards = ({ db }: ServiceContext) =>
  listVivovAnnouncements(db, { activeOnly: true })
    .filter(({ level }) => level !== 'INFO')
    .map(announcement => {
      const { id, level, title } = announcement
      return { id, level, title, unanswered: countReplies(announcementResponses(db, announcement), 'NONE') }
    })

export function loadAnnouncementForm(context: ServiceContext) {
  requireAnnouncer(context, 'DARURAT')
  const { db } = context
  const blocks = queryAll<{ block: string }>(
    db,
    `SELECT DISTINCT upper(block) AS block FROM vivov_members
     WHERE deleted_at IS NULL AND location_id = ? AND block <> '' ORDER BY 1`,
    [requireStoreLocationId(db)],
  )
  const recipients = announcementRecipients(db, {})
  return {
    levels: announcementLevels.filter(({ code }) => canPostAnnouncement(context, code)),
    templates: announcementTemplates
      .filter(({ level }) => canPostAnnouncement(context, level))
      .map(({ code }) => ({ code, ...quickEmergencyAnnouncement(db, code) })),
    recipients: recipients.length,
    blocks: blocks.map(({ block }) => ({
      block,
      recipients: recipients.filter(member => member.block?.toUpperCase() === block).length,
    })),
    memberWord: groupKindWords(db).member.toLowerCase(),
  }
}

export function loadAnnouncementDetail(context: ServiceContext, id: string) {
  const { db } = context
  const announcement = loadAnnouncement(db, id)
  const { level, title, body, template, isActive } = announcement
  const replies = announcementResponses(db, announcement)
  const followsUp = canFollowUp(context)
  const isServed = servedBlocks(context)
  const unsent = queryOne(
    db,
    "SELECT 1 FROM sync_outbox WHERE table_name = 'vivov_announcements' AND row_id = ?",
    [id],
  )
  return {
    level,
    title,
    body,
    isActive,
    waitsInOutbox: unsent !== undefined,
    groupText: announcementGroupText(db, announcement),
    replies: replies.map(({ member, state }) => ({
      memberId: member.id,
      code: member.code,
      state,
      canCall: followsUp && isServed(member.block),
    })),
    counts: {
      help: countReplies(replies, 'HELP'),
      none: countReplies(replies, 'NONE'),
      safe: countReplies(replies, 'SAFE'),
      opened: countReplies(replies, 'OPENED'),
    },
    canFollowUp: followsUp,
    canClose: isActive && canPostAnnouncement(context, level),
    offersCondolence: template === 'DUKA' && canPostAnnouncement(context, 'INFO'),
  }
}
