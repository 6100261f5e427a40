import { useEffect } from 'react'
import { openAnnouncement } from '../../dues/community/announcements/screens/announcement-detail-screen'
import { openAnnouncements } from '../../dues/community/announcements/screens/announcements-screen'
import { openLinkRequests } from '../../dues/community/links/screens/link-requests-screen'
import { openLinkSettings } from '../../dues/community/links/screens/link-settings-screen'
import { actQuietly, ask, useAnswer } from '../../page/door'
import { runWithFeedback } from '../../page/feedback'
import { showNoticeSnackbar } from '../../page/messages/messages'
import { currentPushToken, watchPushMessages } from '../../page/push'
import {
  type PushNews,
  type PushRoute,
  pushRouteForNotification,
  supportReplyTicketNumber,
} from '../../shared/push-messages'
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
  const route = pushRouteForNotification(push)
  if (route && wasOpened) runWithFeedback(() => openPushRoute(route))
  if (route) actQuietly('sync', 'now')
}

async function openPushRoute(route: PushRoute): Promise<void> {
  if (route === 'proofs') return void openLinkRequests()
  if (route === 'link-settings') return void openLinkSettings()
  // One that another phone has raised may still be on its way: the list shows it as soon as it is here.
  const id = route.slice('emergency:'.length)
  if (await ask('announcements', 'exists', id)) openAnnouncement(id)
  else openAnnouncements()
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
