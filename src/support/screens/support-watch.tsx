import { useEffect } from 'react'
import { actQuietly, useAnswer } from '../../page/door'
import { showNoticeSnackbar } from '../../page/messages/messages'
import { currentPushToken, watchPushMessages } from '../../page/push'
import { type PushNews, pushRouteForNotification, supportReplyTicketNumber } from '../../shared/push-messages'
import { openTicket } from './support-ticket-screen'

/** Shows nothing. While somebody is signed in it acts on push messages and on the team's replies. */
export function SupportWatch() {
  const { reply, wantsPush, syncedAt } = useAnswer('support', 'news')
  useEffect(() => watchPushMessages(onPushMessage), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: also after each run, in case the last try didn't arrive
  useEffect(() => void startPushForSession(wantsPush), [wantsPush, syncedAt])
  useEffect(() => {
    if (reply && !openedFromNotificationRecently(reply.number)) showSupportReplyNotice(reply.number)
  }, [reply])
  return null
}

async function startPushForSession(wantsPush: boolean): Promise<void> {
  actQuietly('support', 'registerPush', wantsPush ? await currentPushToken() : undefined)
}

function onPushMessage({ push, wasOpened }: PushNews): void {
  const ticket = supportReplyTicketNumber(push)
  if (ticket && wasOpened) openFromNotification(ticket)
  else if (ticket) actQuietly('support', 'lookForReplies')
  else if (pushRouteForNotification(push)) actQuietly('sync', 'now')
}

let lastOpened: { number: string; at: number } | undefined

function openFromNotification(number: string): void {
  lastOpened = { number, at: Date.now() }
  openTicket(number, { fromNotification: true })
}

/** Who has just tapped the notification needn't be told again. */
const openedFromNotificationRecently = (number: string): boolean =>
  lastOpened?.number === number && Date.now() - lastOpened.at < 120_000

const showSupportReplyNotice = (number: string): void =>
  showNoticeSnackbar(`Tim Lumeka membalas laporan ${number}.`, {
    label: 'Lihat',
    run: () => openTicket(number),
  })
