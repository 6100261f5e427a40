/*
 * Prepares the messages that officers send by hand: one to each house that hasn't answered, and
 * one for the group chat. The right to names and numbers is checked first, then the block of the
 * house. Nothing here sends a message or records that one was sent, so the caller passes the ids
 * of the houses already written to.
 */
import { inBooksOf } from '../../../core/device-location'
import type { ServiceContext } from '../../../core/service-context'
import { requireServedBlock, servedBlocks } from '../../../group/collector-blocks'
import { communityShortName, groupName } from '../../../group/group-name'
import { memberLinkById } from '../../../group/resident-links'
import { canSeePayerNames, canSeePayerPhones } from '../../../group/rights'
import { AppError } from '../../../shared/errors'
import { announce } from '../../../shared/labels/community'
import { getVivovMember, type VivovMember } from '../../members/members'
import { loadAnnouncement, type VivovAnnouncement } from './announcements'
import { announcementResponses } from './replies'

/** A message to a house holds its name, its number and the address of its private page. */
export const canFollowUp = (context: ServiceContext): boolean =>
  canSeePayerNames(context) && canSeePayerPhones(context)

/**
 * The same rule as canFollowUp, which pages use to hide what this would refuse.
 */
function requireFollowUp(context: ServiceContext): void {
  if (!canFollowUp(context)) throw new AppError('FORBIDDEN', 'Nomor HP warga hanya untuk pengurus')
}

/**
 * The member has to be loaded before its block can be checked, so the general right is asked for
 * first. The answer is null for a member without a number.
 */
export function memberPhone(context: ServiceContext, memberId: string): string | null {
  requireFollowUp(context)
  const { block, contactPhone } = getVivovMember(context.db, memberId)
  requireServedBlock(context, block)
  return contactPhone
}

/** For the first house without an answer that hasn't been written to yet. */
export function nextNoReplyMessage(
  context: ServiceContext,
  announcementId: string,
  alreadySent: readonly string[],
) {
  requireFollowUp(context)
  const { db } = context
  const announcement = loadAnnouncement(db, announcementId)
  return inBooksOf(db, announcement.locationId, () => {
    const isServed = servedBlocks(context)
    // Takes the first match in the order of the replies. A house that asked for help has answered,
    // so it is passed over here.
    const member = announcementResponses(db, announcement).find(
      ({ member, state }) => state === 'NONE' && !alreadySent.includes(member.id) && isServed(member.block),
    )?.member
    // Undefined means that nobody is left to write to. A house without a number is still answered,
    // with a null phone, and comes back until its id is in alreadySent.
    return (
      member && {
        memberId: member.id,
        phone: member.contactPhone,
        text: personalText(context, announcement, member),
      }
    )
  })
}

function personalText(
  context: ServiceContext,
  { level, title, body }: VivovAnnouncement,
  member: VivovMember,
): string {
  const { db } = context
  // Without sync the page can't take an answer, so no link is offered even if the house has one.
  const link = context.barrierTo('sync') ? undefined : memberLinkById(db, member.id)
  // An emergency always asks for a sign of life, by link or by reply. Other levels have no request
  // without a link, and asLines then drops that line.
  const [kind, request] =
    level === 'DARURAT'
      ? [
          'DARURAT',
          link ? `Tekan "Saya aman" di tautan ini: ${link}` : 'Mohon balas pesan ini bila Anda aman.',
        ]
      : ['pengumuman', link && `Lihat: ${link}`]
  const heading = `${salutation(member.contactName)} (${member.code}), ${kind} dari ${communityShortName(db)}: ${title}.`
  return asLines(heading, body, request)
}

/** "Warga A-1" stands for a name that nobody has typed yet, also after the house got another number. */
const salutation = (name: string | null): string =>
  !name || name.startsWith('Warga ') ? 'Bapak/Ibu' : name.split(' ').slice(0, 2).join(' ')

/** For the residents' group chat. Once an emergency is over, its text must raise no second alarm. */
export function announcementGroupText(
  { db, barrierTo }: ServiceContext,
  { level, title, body, isActive }: VivovAnnouncement,
): string {
  // Covers an emergency that was closed as well as one whose hours ran out. The body is left out,
  // as it still tells of the danger.
  if (level === 'DARURAT' && !isActive) return `DARURAT sudah selesai di ${groupName(db)}: ${title}`
  // INFO is written as "Info"; the other levels appear in capitals, as their codes are.
  return asLines(
    `${level === 'INFO' ? 'Info' : level} ${groupName(db)}: ${title}`,
    body,
    level === 'DARURAT' && !barrierTo('sync') ? announce.waEmergencyLine : undefined,
  )
}

/**
 * Drops empty strings as well as undefined, so an announcement without a body leaves no blank
 * line.
 */
const asLines = (...lines: (string | undefined)[]): string => lines.filter(Boolean).join('\n')
