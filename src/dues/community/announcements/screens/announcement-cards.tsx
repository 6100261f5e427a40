/*
 * Draws an announcement as a tappable row whose title starts with the name of its level and whose
 * tones depend on whether it still runs. The home feeds its running announcements through a
 * wrapper that turns their reply counts into the detail line; other callers give the card a detail
 * line of their own. A tap hands just the id to the detail screen.
 */
import InfoIcon from 'icon:campaign'
import EmergencyIcon from 'icon:emergency'
import ImportantIcon from 'icon:priority_high'
import { ListRow } from '../../../../page/rows/list-row'
import { RowGroup } from '../../../../page/rows/row-group'
import { type AnnouncementLevel, announcementLevels } from '../../../../shared/labels/community'
import { labelOf } from '../../../../shared/labels/label-of'
import type { loadAnnouncementCards } from '../answers/announcement-pages'
import { openAnnouncement } from './announcement-detail-screen'

const icons = { INFO: <InfoIcon />, PENTING: <ImportantIcon />, DARURAT: <EmergencyIcon /> }

interface AnnouncementCardProps {
  id: string
  level: AnnouncementLevel
  title: string
  detail: string
  /** Still shown to the residents: an emergency is red then, and an important notice stands out. */
  isActive: boolean
  testId: string
}

/**
 * The level colours the group only while the announcement is active: a closed DARURAT keeps its
 * icon and title but raises no alarm.
 */
export const AnnouncementCard = ({ id, level, title, isActive, ...row }: AnnouncementCardProps) => (
  <RowGroup alarm={isActive && level === 'DARURAT'} urgent={isActive && level === 'PENTING'}>
    <ListRow
      {...row}
      icon={icons[level]}
      iconTone={isActive ? 'info' : 'neutral'}
      title={`${labelOf(announcementLevels, level)}: ${title}`}
      titleTone={isActive ? 'strong' : undefined}
      onClick={() => openAnnouncement(id)}
    />
  </RowGroup>
)

type ActiveCard = ReturnType<typeof loadAnnouncementCards>[number]

/** On the home. */
export const ActiveAnnouncementCards = ({ cards }: { cards: readonly ActiveCard[] }) =>
  cards.map(({ counts, ...card }) => (
    <AnnouncementCard
      key={card.id}
      {...card}
      isActive
      detail={countLine(counts)}
      testId={`home-ann-${card.id}`}
    />
  ))

/** Houses that ask for help have answered: without them the line would sound as if all were well. */
function countLine(counts: ActiveCard['counts']): string {
  // An announcement without counts just says that it still runs. With help 2 and none 5 the line
  // reads "2 butuh bantuan · 5 belum menjawab"; with help 0 the second half stands alone.
  if (!counts) return 'Masih berlaku'
  const unanswered = `${counts.none} belum menjawab`
  return counts.help > 0 ? `${counts.help} butuh bantuan · ${unanswered}` : unanswered
}
