/*
 * Lists the announcements as cards and leads to the form for writing one. The screen and the
 * button for a collector's home read the same list answer, and its canPost decides in both whether
 * anything is offered. The button opens this list, not the form, so running announcements are seen
 * before a new one is written.
 */
import AnnounceIcon from 'icon:campaign'
import { Button } from '../../../../page/buttons/button'
import { useAnswer } from '../../../../page/door'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { EmptyState } from '../../../../page/rows/empty-state'
import { push } from '../../../../page/stack/stack'
import { AnnouncementCard } from './announcement-cards'
import { AnnouncementForm } from './announcement-form'

export function AnnouncementsScreen() {
  const { announcements, canPost, barrier } = useAnswer('announcements', 'list')
  // With a barrier the residents' pages don't carry the announcement, so the line says only that
  // it is still in force, not that it is visible on their links.
  const stillActive = barrier ? 'Masih berlaku' : 'Masih tampil di tautan warga'
  return (
    <PageFrame
      title="Pengumuman"
      testId="announcements"
      bottom={
        canPost && (
          <MainAction
            icon={<AnnounceIcon />}
            onClick={() => push(() => <AnnouncementForm />)}
            testId="ann-new"
          >
            Tulis
          </MainAction>
        )
      }
    >
      {announcements.length === 0 && (
        <EmptyState
          icon={<AnnounceIcon />}
          text="Belum ada pengumuman. Tulis kabar kerja bakti, rapat, atau DARURAT dari sini."
        />
      )}
      {announcements.map(announcement => (
        <AnnouncementCard
          key={announcement.id}
          {...announcement}
          detail={announcement.isActive ? stillActive : 'Sudah selesai'}
          testId={`ann-${announcement.id}`}
        />
      ))}
    </PageFrame>
  )
}

export const openAnnouncements = () => push(() => <AnnouncementsScreen />)

/** A collector's home has no menu: this is the way for one who may raise the alarm. */
export const CollectorEmergencyButton = () =>
  useAnswer('announcements', 'list').canPost && (
    <Button icon={<AnnounceIcon />} onClick={openAnnouncements} testId="home-announce">
      Pengumuman & darurat
    </Button>
  )
