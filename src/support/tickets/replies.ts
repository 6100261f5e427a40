import type { AppEnv } from '../../app/environment'
import { serverToken } from '../../core/api-client'
import { appClock } from '../../core/time'
import { hasBusinessProfile } from '../../group/business-profile'
import { ApiError } from '../../shared/errors'
import { flushSupportTicketQueue } from './queue'
import { bodyOf, callSupport, hasInstallKey } from './requests'
import {
  cacheSupportTicket,
  changeSupportCache,
  objectsIn,
  readSupportCache,
  readSupportQueue,
} from './stores'
import { cachedSupportTickets, findSupportTicket, isTicketUnread, teamMessageCount } from './tickets'

const FETCH_PAUSE_MS = 15 * 60_000

const lastFetch = new WeakMap<AppEnv, number>()

/** Brings the cache up to date; answers the numbers of the tickets that got a reply. It never fails. */
export async function fetchSupportTickets(env: AppEnv, force: boolean): Promise<string[]> {
  const { db } = env
  if (!force && appClock().getTime() - (lastFetch.get(env) ?? 0) < FETCH_PAUSE_MS) return []
  const before = new Map(cachedSupportTickets(db).map(ticket => [ticket.number, teamMessageCount(ticket)]))
  const mayHaveReported =
    before.size > 0 || readSupportQueue(db).length > 0 || hasInstallKey(env) || serverToken(env.apiAccess)
  if (!mayHaveReported) return []
  try {
    await fetchList(env)
  } catch (error) {
    if (error instanceof ApiError) lastFetch.set(env, appClock().getTime())
    return []
  }
  lastFetch.set(env, appClock().getTime())
  return cachedSupportTickets(db)
    .filter(
      ticket => teamMessageCount(ticket) > (before.get(ticket.number) ?? 0) && isTicketUnread(db, ticket),
    )
    .map(({ number }) => number!)
}

/** "since" comes from lists alone: the time of a ticket that this phone sent would skip a reply that came before it. */
async function fetchList(env: AppEnv): Promise<void> {
  const { db } = env
  const { since = '', etag } = readSupportCache(db)
  const reply = await callSupport(env, 'GET', since && `?since=${encodeURIComponent(since)}`, {
    etag: since && etag,
  })
  if (reply.status === 304) return
  const { tickets: listed, at } = bodyOf(reply)
  const tickets = objectsIn(listed)
  for (const ticket of tickets) cacheSupportTicket(db, ticket)
  const times = [since, ...tickets.map(({ updatedAt }) => String(updatedAt ?? ''))]
  changeSupportCache(db, { etag: reply.headers.get('etag'), at, since: times.sort().at(-1) })
}

export async function reloadProblemReports(env: AppEnv, force = true): Promise<string[]> {
  await flushSupportTicketQueue(env)
  return fetchSupportTickets(env, force)
}

/** With the count of replies, so that the page tells a second reply to one ticket from the first. */
interface ReplyNotice {
  number: string
  replies: number
  userId: string
}

const notices = new WeakMap<AppEnv, ReplyNotice>()

/** Sends what waits and looks for answers; the officer who is signed in hears of the first that is hers to see. */
export async function refreshSupportTicketReplies(env: AppEnv, force: boolean): Promise<void> {
  if (!hasBusinessProfile(env.db)) return
  const news = await reloadProblemReports(env, force)
  const [ticket] = news.flatMap(number => findSupportTicket(env, number) ?? [])
  if (ticket && env.session)
    notices.set(env, { number: ticket.number!, replies: teamMessageCount(ticket), userId: env.session.id })
}

/** Until its ticket has been opened, also from a notification. */
export function loadReplyNotice(env: AppEnv): ReplyNotice | undefined {
  const notice = notices.get(env)
  const ticket =
    notice && notice.userId === env.session?.id ? findSupportTicket(env, notice.number) : undefined
  return ticket && isTicketUnread(env.db, ticket) ? notice : undefined
}
