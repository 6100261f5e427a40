/*
 * Builds the tickets that officers see out of two stores: the cache of what the server last
 * answered and the queue of what still waits on the phone. Stored JSON is read field by field into
 * fixed types, then waiting reports and cached tickets are merged and narrowed to those the
 * signed-in user may see. Looking up a ticket and marking it as seen both go through that list, so
 * its visibility rule holds for them too. Unread is not stored: it follows from comparing the
 * team's messages with the number already seen.
 */
import type { AppEnv } from '../../app/environment'
import type { AppDatabase } from '../../core/database'
import { type SessionUser, userHasPermission } from '../../core/service-context'
import {
  type Json,
  objectsIn,
  type QueueEntry,
  readSupportCache,
  readSupportQueue,
  saveSeenReplyCount,
  seenReplyCount,
} from './stores'

/** A problem report with its conversation. */
export interface SupportTicket {
  /** None while it waits on the phone. */
  number: string | undefined
  /**
   * Links a cached ticket to its entry in the queue, and serves as the key while there is no
   * number.
   */
  clientId: string
  status: string
  category: string
  /**
   * None if nobody was signed in when the report was written.
   */
  reporterUserId: string | undefined
  lastReplyAt?: string
  canReopen: boolean
  messages: TicketMessage[]
  /** Why the server refused a report that had waited. */
  error?: string
}

export interface TicketMessage {
  text: string
  fromTeam: boolean
  /** Whether it still waits on the phone. */
  pending: boolean
  /** Why the server refused it after it had waited: it will never leave. */
  error?: string
  at: string | undefined
  attachments: { uploaded: boolean; removed: boolean }[]
}

const textOrNone = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

/**
 * A field that is missing or of the wrong kind gets a harmless default instead of failing the
 * whole list: without a status a ticket counts as RECEIVED, and canReopen holds only for a real
 * true.
 */
const parseSupportTicket = (ticket: Json): SupportTicket => ({
  number: textOrNone(ticket.number),
  clientId: String(ticket.clientId ?? ''),
  status: String(ticket.status ?? 'RECEIVED'),
  category: String(ticket.category ?? 'OTHER'),
  reporterUserId: textOrNone(ticket.reporterUserId),
  lastReplyAt: textOrNone(ticket.lastReplyAt),
  canReopen: ticket.canReopen === true,
  messages: objectsIn(ticket.messages).map(parseTicketMessage),
})

const parseTicketMessage = ({ text, from, at, attachments }: Json): TicketMessage => ({
  text: String(text ?? ''),
  fromTeam: from === 'TEAM',
  pending: false,
  at: textOrNone(at),
  attachments: objectsIn(attachments).map(({ uploaded, removed }) => ({
    uploaded: uploaded === true,
    removed: removed === true,
  })),
})

export const cachedSupportTickets = (db: AppDatabase): SupportTicket[] =>
  readSupportCache(db).tickets.map(parseSupportTicket)

/**
 * Its attachments are the pictures not yet sent, so none of them counts as uploaded.
 */
const waitingMessage = ({ body, at, files, error }: QueueEntry): TicketMessage => ({
  text: String(body.text),
  fromTeam: false,
  pending: true,
  error: error?.message,
  at,
  attachments: files.map(() => ({ uploaded: false, removed: false })),
})

/**
 * The status stands after the body so that it wins over one in there.
 */
const waitingTicket = (entry: QueueEntry): SupportTicket => ({
  ...parseSupportTicket({ ...entry.body, status: 'PENDING' }),
  messages: [waitingMessage(entry)],
  error: entry.error?.message,
})

const seesAllTickets = (user: SessionUser | undefined): boolean =>
  user !== undefined && userHasPermission(user, 'settings.manage')

/** Those that wait first. An officer sees her own; before sign-in one sees what was written before sign-in. */
export function listSupportTickets({ db, session }: AppEnv): SupportTicket[] {
  const cached = cachedSupportTickets(db)
  // Once its body is sent, a report is in the cache while its entry still waits for the pictures.
  // Comparing client ids keeps it from being listed twice.
  const waiting = readSupportQueue(db)
    .filter(({ kind, clientId }) => kind === 'ticket' && !cached.some(ticket => ticket.clientId === clientId))
    .map(waitingTicket)
  // With nobody signed in both sides are undefined, which matches just the reports without a
  // reporter.
  return [...waiting, ...cached].filter(
    ({ reporterUserId }) => seesAllTickets(session) || reporterUserId === session?.id,
  )
}

/** By its number or its client id, with the replies that still wait. */
export function findSupportTicket(env: AppEnv, key: string): SupportTicket | undefined {
  const ticket = listSupportTickets(env).find(({ number, clientId }) => number === key || clientId === key)
  // A report without a number can't have replies yet, as they are queued under the number.
  if (!ticket?.number) return ticket
  // A reply that is sent is already among the cached messages, even if its entry is still in the
  // queue. A refused one stays here with its error.
  const replies = readSupportQueue(env.db).filter(
    ({ kind, number, sent }) => kind === 'reply' && number === ticket.number && !sent,
  )
  return { ...ticket, messages: [...ticket.messages, ...replies.map(waitingMessage)] }
}

/**
 * Waiting messages are never from the team, so the count is the same with or without them.
 */
export const teamMessageCount = ({ messages }: SupportTicket): number =>
  messages.filter(({ fromTeam }) => fromTeam).length

/**
 * With one message seen and two from the team it is unread; with none from the team it never is.
 */
export const isTicketUnread = (db: AppDatabase, ticket: SupportTicket): boolean =>
  ticket.number !== undefined && seenReplyCount(db, ticket.number) < teamMessageCount(ticket)

export function markTicketSeen(env: AppEnv, key: string): void {
  const ticket = findSupportTicket(env, key)
  // Saving only when unread means that the stored count can grow here but not shrink.
  if (ticket?.number && isTicketUnread(env.db, ticket))
    saveSeenReplyCount(env.db, ticket.number, teamMessageCount(ticket))
}
