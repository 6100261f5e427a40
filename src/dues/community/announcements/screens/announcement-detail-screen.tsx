/*
 * Shows one announcement with its text, its replies and what an officer can still do about it:
 * copy it for the chat group, write to those without an answer, phone a house, or close it. The
 * page gets only an id and asks for the rest, and its helpers read level, counts and reply states
 * from that one answer. Phone numbers and the next WhatsApp message are asked for at the tap.
 * Which houses were already tried is kept in the message button's own state, apart from that
 * answer.
 */
import CallIcon from 'icon:call'
import ChatIcon from 'icon:chat'
import AnsweredIcon from 'icon:check'
import CloseIcon from 'icon:check_circle'
import UploadIcon from 'icon:cloud_upload'
import CopyIcon from 'icon:content_copy'
import WaitingIcon from 'icon:schedule'
import SosIcon from 'icon:sos'
import { useState } from 'react'
import { Button, IconButton } from '../../../../page/buttons/button'
import { copyText } from '../../../../page/clipboard'
import { type Answer, ask, useAction, useAnswer } from '../../../../page/door'
import { runWithFeedback, useTask } from '../../../../page/feedback'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Heading, Note, Text } from '../../../../page/layout/text'
import { showInfoSnackbar } from '../../../../page/messages/messages'
import { ListRow } from '../../../../page/rows/list-row'
import { LongList } from '../../../../page/rows/long-list'
import { NoticeCard } from '../../../../page/rows/notice-card'
import { RowBlock, RowGroup } from '../../../../page/rows/row-group'
import { StatusChip } from '../../../../page/rows/status-chip'
import { openAddress, openWhatsAppChat } from '../../../../page/sharing'
import { push } from '../../../../page/stack/stack'
import { announce, announcementLevels, emergencyDisclaimer } from '../../../../shared/labels/community'
import { labelOf } from '../../../../shared/labels/label-of'
import { CondolenceButton } from './condolence-button'
import { OnlyByWhatsApp } from './only-by-whatsapp'

/**
 * Derived from the answer itself, so a change to what the page is told shows up as a type error in
 * the helpers below.
 */
type Detail = Answer<'announcements', 'detail'>

export const openAnnouncement = (id: string) => push(() => <AnnouncementDetailScreen announcementId={id} />)

/** In an emergency this is the desk from which an officer goes after everybody who isn't known to be safe. */
export function AnnouncementDetailScreen({
  announcementId,
  justSent,
}: {
  announcementId: string
  /**
   * Set when the form has just created the announcement. The title then tells what comes next
   * instead of the level, and the closing button leaves the bottom bar for the end of the page.
   */
  justSent?: boolean
}) {
  const detail = useAnswer('announcements', 'detail', announcementId)
  const { level, title, body, replies, barrier } = detail
  const isEmergency = level === 'DARURAT'
  // The red banner and its test id go when the emergency is closed, whereas wording that depends
  // on isEmergency alone, such as the disclaimer, stays.
  const isAlarm = isEmergency && detail.isActive
  const close = useAction('announcements', 'close', {
    done: isEmergency ? 'DARURAT ditutup' : 'Pengumuman ditutup',
  })
  // False for whoever may not close it, which renders nothing. It is placed in one of two spots,
  // depending on justSent, and never in both.
  const closeButton = detail.canClose && (
    <MainAction
      icon={<CloseIcon />}
      busy={close.busy}
      onClick={() => close(announcementId)}
      testId="ack-close"
    >
      {isEmergency ? 'Keadaan sudah aman, tutup DARURAT' : 'Tutup pengumuman'}
    </MainAction>
  )
  const afterwards = barrier ? 'Kirim lewat WhatsApp' : 'Sesudah dikirim'
  return (
    <PageFrame
      title={justSent ? afterwards : labelOf(announcementLevels, level)}
      testId="ann-detail"
      bottom={!justSent && closeButton}
    >
      <RowGroup alarm={isAlarm} testId={isAlarm ? 'ack-banner' : undefined}>
        <RowBlock>
          <Heading>{isAlarm ? `DARURAT: ${title}` : title}</Heading>
          {body && <Text>{body}</Text>}
        </RowBlock>
      </RowGroup>
      {barrier && detail.isActive && (
        <OnlyByWhatsApp barrier={barrier} urgent={isEmergency} testId="ack-barrier" />
      )}
      {detail.waitsInOutbox && (
        <NoticeCard tone="warning" icon={<UploadIcon />} testId="ack-offline">
          {announce.offlineNote}
        </NoticeCard>
      )}
      {isEmergency && <Note>{emergencyDisclaimer}</Note>}
      <Button
        icon={<CopyIcon />}
        onClick={() => copyText(detail.groupText, 'Tersalin. Tempel di grup WA warga.')}
        testId="ack-copy-group"
      >
        Salin untuk grup WA
      </Button>
      {detail.isActive && detail.canFollowUp && detail.counts.none > 0 && (
        <NextMessageButton announcementId={announcementId} />
      )}
      {detail.offersCondolence && <CondolenceButton />}
      <Text strong testId="ack-count">
        {countLine(detail)}
      </Text>
      {replies.length > 0 && (
        <LongList items={replies} keyOf={reply => reply.memberId} row={reply => replyRow(reply, detail)} />
      )}
      {/* Not where "Kirim" has just been: a second tap there would end it again. */}
      {justSent && closeButton}
    </PageFrame>
  )
}

function countLine({ level, replies, awaitsReplies, counts }: Detail): string {
  const { help, none, safe, opened } = counts
  // Where no replies are awaited the states mean nothing, so the line falls back to the number of
  // recipients. Otherwise a PENTING with none 3 and opened 7 reads "3 belum dibuka · 7 sudah
  // dibuka".
  if (!awaitsReplies) return `${replies.length} penerima`
  if (level === 'DARURAT') return `${help} butuh bantuan · ${none} belum menjawab · ${safe} aman`
  return level === 'PENTING' ? `${none} belum dibuka · ${opened} sudah dibuka` : `${replies.length} menerima`
}

const { answered } = announce
const replyLooks = {
  HELP: { icon: <SosIcon />, tone: 'error', label: answered.BUTUH_BANTUAN },
  NONE: { icon: <WaitingIcon />, tone: 'neutral', label: answered.NONE },
  SAFE: { icon: <AnsweredIcon />, tone: 'success', label: answered.AMAN },
  OPENED: { icon: <AnsweredIcon />, tone: 'success', label: answered.DIBUKA },
} as const

/**
 * A call for help gets its label as a red chip at the end of the row, so the detail line leaves it
 * out. The other states show theirs as detail, and only while replies are awaited. An INFO row
 * returns early and has neither label nor call button.
 */
function replyRow(reply: Detail['replies'][number], { level, awaitsReplies }: Detail) {
  const { memberId, code, state, canCall } = reply
  const { icon, tone, label } = replyLooks[state]
  const row = {
    icon: awaitsReplies ? icon : undefined,
    iconTone: tone,
    title: code,
    titleTone: 'strong',
    testId: `ack-row-${code}`,
  } as const
  if (level === 'INFO') return <ListRow {...row} />
  return (
    <ListRow
      {...row}
      detail={awaitsReplies && state !== 'HELP' ? label : undefined}
      trailing={state === 'HELP' && <StatusChip tone="error" label={label} />}
      action={
        canCall && (
          <IconButton
            icon={<CallIcon />}
            label="Telepon"
            onClick={() => call(memberId)}
            testId={`ack-call-${code}`}
          />
        )
      }
    />
  )
}

const call = (memberId: string) =>
  runWithFeedback(async () => {
    // Keeps digits and plus signs, so "0812-345 678" dials 0812345678. A missing number and one
    // with nothing left after this both end in the snackbar.
    const number = (await ask('announcements', 'phone', memberId))?.replace(/[^\d+]/g, '')
    if (number) openAddress(`tel:${number}`, 'Telepon tidak bisa dibuka')
    else showInfoSnackbar('Nomor HP rumah ini belum tercatat')
  })

/**
 * Takes the tried members who were not sent anything: 5 tried and 3 sent leave 2 without a phone
 * number.
 */
const allWrittenTo = (withoutPhone: number) =>
  withoutPhone === 0
    ? 'Semua yang belum menjawab sudah dikirimi WA'
    : `Semua sudah dicoba. ${withoutPhone} belum punya nomor HP.`

/**
 * Bills and reminders note what was sent, and their pages know who is next. These messages are noted nowhere: this page
 * remembers whom it has tried, and asks each time who hasn't answered by then.
 */
function NextMessageButton({ announcementId }: { announcementId: string }) {
  // Lives as long as the button is mounted, so after leaving the page the round starts again from
  // nobody.
  const [tried, setTried] = useState<{ memberId: string; isSent: boolean }[]>([])
  const sent = tried.filter(({ isSent }) => isSent).length
  const sendNext = useTask(async () => {
    const triedIds = tried.map(({ memberId }) => memberId)
    const next = await ask('announcements', 'nextMessage', announcementId, triedIds)
    if (!next) return showInfoSnackbar(allWrittenTo(tried.length - sent))
    const isSent = await openWhatsAppChat(next.phone, next.text)
    // A member with a number whose chat did not open is not noted, so the next tap can offer the
    // same one again. One without a number is noted as unsent, or the round would never get past
    // that house. That is why an unsent entry here means a missing number.
    if (isSent || !next.phone) setTried([...tried, { memberId: next.memberId, isSent }])
  })
  return (
    <Button icon={<ChatIcon />} onClick={() => sendNext()} testId="ack-next-wa">
      Kirim WA ke berikutnya{sent > 0 && ` (${sent} terkirim)`}
    </Button>
  )
}
