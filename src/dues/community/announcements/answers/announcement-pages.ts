/*
 * Gathers what the screens for announcements show: the list, the cards on the home, the form for a
 * new one and the detail page. Rights, texts and reply states are worked out by the neighbouring
 * modules; here they are combined into plain objects with flags for what the user may do. The
 * barrier to sync runs through all of it, since without sync residents can't answer on their
 * pages, and counting their silence would be misleading.
 */
import { queryAll } from '../../../../core/database'
import { inBooksOf, requireStoreLocationId } from '../../../../core/device-location'
import type { ServiceContext } from '../../../../core/service-context'
import { waitsInOutbox } from '../../../../core/sync-settings'
import { servedBlocks } from '../../../../group/collector-blocks'
import { arisanGroupLocationId, groupKindWords, isArisanGroupLocation } from '../../../../group/group-kind'
import { announcementLevels, announcementTemplates } from '../../../../shared/labels/community'
import {
  canPostAnnouncement,
  listVivovAnnouncements,
  loadAnnouncement,
  quickEmergencyAnnouncement,
  requireAnnouncer,
  type VivovAnnouncement,
} from '../announcements'
import { announcementGroupText, canFollowUp } from '../follow-up'
import { announcementRecipients, announcementResponses, countReplies, type RecipientReply } from '../replies'

/**
 * An emergency is the level that the most users may post, so whoever can't post that can't post
 * any.
 */
export const loadAnnouncementList = (context: ServiceContext) => ({
  announcements: listVivovAnnouncements(context.db).map(({ id, level, title, isActive }) => ({
    id,
    level,
    title,
    isActive,
  })),
  canPost: canPostAnnouncement(context, 'DARURAT'),
  barrier: context.barrierTo('sync'),
})

/** Plain news doesn't crowd the home. */
export const loadAnnouncementCards = (context: ServiceContext) =>
  listVivovAnnouncements(context.db, { activeOnly: true })
    .filter(({ level }) => level !== 'INFO')
    .map(announcement => {
      const { id, level, title } = announcement
      const replies = announcementResponses(context.db, announcement)
      // Left undefined, not zero, where no answers can be expected, so a card can tell "nobody is
      // missing" from "nobody was able to answer".
      const counts = awaitsReplies(context, replies)
        ? { help: countReplies(replies, 'HELP'), none: countReplies(replies, 'NONE') }
        : undefined
      return { id, level, title, counts }
    })

/** Where residents can't answer, "not yet answered" would blame them. What came before that is still told. */
const awaitsReplies = (context: ServiceContext, replies: readonly RecipientReply[]): boolean =>
  !context.barrierTo('sync') || replies.some(({ state }) => state !== 'NONE')

export function loadAnnouncementForm(context: ServiceContext) {
  // Lets in a collector whom the group allows emergencies. The levels and templates below are then
  // filtered one by one, so he gets no others.
  requireAnnouncer(context, 'DARURAT')
  const { db } = context
  // Upper case merges "a" and "A" into one block. Occupancy isn't looked at, so a block with only
  // empty houses is listed too, with 0 recipients.
  const blocks = queryAll<{ block: string }>(
    db,
    `SELECT DISTINCT upper(block) AS block FROM vivov_members
     WHERE deleted_at IS NULL AND location_id = ? AND block <> '' ORDER BY 1`,
    [requireStoreLocationId(db)],
  )
  // Read once for everybody and then counted per block. With A-1 to A-10, of which A-3 is empty,
  // and B-1, that gives 10 in all, 9 for A and 1 for B.
  const recipients = announcementRecipients(db, {})
  return {
    levels: announcementLevels.filter(({ code }) => canPostAnnouncement(context, code)),
    templates: announcementTemplates
      .filter(({ level }) => canPostAnnouncement(context, level))
      .map(({ code }) => ({ code, ...quickEmergencyAnnouncement(context, code) })),
    recipients: recipients.length,
    blocks: blocks.map(({ block }) => ({
      block,
      recipients: recipients.filter(member => member.block?.toUpperCase() === block).length,
    })),
    memberWord: groupKindWords(db).member.toLowerCase(),
    barrier: context.barrierTo('sync'),
  }
}

export function loadAnnouncementDetail(context: ServiceContext, id: string) {
  const { db } = context
  const announcement = loadAnnouncement(db, id)
  // The arisan's announcements can be opened from the group's books and the other way round, so
  // members and blocks must be read in the books that the announcement belongs to.
  const shown = inBooksOf(db, announcement.locationId, () => showAnnouncement(context, announcement))
  // The collection would be raised in the books that are open.
  const isOfTheseBooks = (announcement.locationId === arisanGroupLocationId(db)) === isArisanGroupLocation(db)
  // The comparison stands outside the callback because it is about the books that the user has
  // open.
  return { ...shown, offersCondolence: shown.offersCondolence && isOfTheseBooks }
}

function showAnnouncement(context: ServiceContext, announcement: VivovAnnouncement) {
  const { db } = context
  const { id, level, title, body, template, isActive } = announcement
  // The rows, the counts and the question whether replies are awaited share this one reading, so
  // they can't contradict each other.
  const replies = announcementResponses(db, announcement)
  // Calling a house takes both: the right to see names and numbers, and a block that the user
  // serves.
  const followsUp = canFollowUp(context)
  const isServed = servedBlocks(context)
  const barrier = context.barrierTo('sync')
  return {
    level,
    title,
    body,
    isActive,
    barrier,
    waitsInOutbox: !barrier && waitsInOutbox(db, 'vivov_announcements', id),
    groupText: announcementGroupText(context, announcement),
    replies: replies.map(({ member, state }) => ({
      memberId: member.id,
      code: member.code,
      state,
      canCall: followsUp && isServed(member.block),
    })),
    awaitsReplies: awaitsReplies(context, replies),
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
