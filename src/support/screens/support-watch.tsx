import { useEffect } from 'react'
import { useAction, useAnswer } from '../../page/door'
import { currentPushToken, watchPushMessages } from '../../page/push'
import {
  type PushNews,
  type PushRoute,
  pushRouteForNotification,
  supportReplyTicketNumber,
} from '../../shared/push-messages'
import { openTicket } from './support-ticket-screen'

/** Nobody asked for these actions, so nothing is said when they fail. */
const quietly = { failed: () => true }

/** Shows nothing. While somebody is signed in it acts on push messages and on the team's replies. */
export function SupportWatch({ openPushRoute }: { openPushRoute: (route: PushRoute) => void }) {
  const { wantsPush, syncedAt } = useAnswer('support', 'news')
  const registerPush = useAction('support', 'registerPush', quietly)
  const lookForReplies = useAction('support', 'lookForReplies', quietly)
  const syncNow = useAction('sync', 'now', quietly)

  async function startPushForSession(): Promise<void> {
    await registerPush(wantsPush ? await currentPushToken() : undefined)
  }

  function onPushMessage({ push, wasOpened }: PushNews): void {
    const ticket = supportReplyTicketNumber(push)
    const route = pushRouteForNotification(push)
    if (ticket && wasOpened) openTicket(ticket, { fromNotification: true })
    else if (ticket) lookForReplies()
    if (route && wasOpened) openPushRoute(route)
    if (route) syncNow()
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: after each run, in case the last try didn't arrive
  useEffect(() => void startPushForSession(), [wantsPush, syncedAt])
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for a session
  useEffect(() => watchPushMessages(onPushMessage), [])
  return null
}
