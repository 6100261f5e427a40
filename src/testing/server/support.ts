/*
 * Keeps support tickets in memory and lets a phone open, read, extend, close and reopen its own.
 * The phone's routes find tickets through the install header noted at opening, whereas the team's
 * reply looks among all of them by number. Changes to a ticket pass through one helper that renews
 * its update time, and the listing relies on those times to tell a phone what is new.
 */
import { type Call, type Json, Refusal, type Routes, type World } from './routes'

interface Message {
  clientId?: unknown
  from: 'TEAM' | 'USER'
  text: unknown
  at: string
  attachments: { id: string; uploaded: boolean }[]
}

interface Ticket extends Json {
  number: string
  status: string
  updatedAt: string
  messages: Message[]
}

/** The support team's desk. A ticket belongs to the installation that wrote it. */
export function support({ now }: World) {
  const tickets: Ticket[] = []
  const installOf = new Map<Ticket, string | null>()
  let lastStamp = 0
  // Strictly rising, even when the clock stands still or goes back: two stamps at 5000 ms give
  // 5000 and 5001. ISO strings of equal length sort as text in order of time, which the listing
  // needs.
  const stamp = () => {
    lastStamp = Math.max(lastStamp + 1, now())
    return new Date(lastStamp).toISOString()
  }

  function ownTickets({ headers, phone }: Call): Ticket[] {
    // A token is optional here, but one that is sent must be known, or phone() throws its refusal.
    if (headers.has('authorization')) phone()
    return tickets.filter(ticket => installOf.get(ticket) === headers.get('x-lumeka-install'))
  }

  function ticketOf(call: Call): Ticket {
    const ticket = ownTickets(call).find(({ number }) => number === call.params.number)
    if (!ticket) throw new Refusal(404, 'NOT_FOUND', 'Tiket tidak ditemukan.')
    return ticket
  }

  const change = (ticket: Ticket, changes: Json = {}) =>
    Object.assign(ticket, changes, { updatedAt: stamp() })

  function addMessage(
    ticket: Ticket,
    from: Message['from'],
    { clientId, text, attachmentIds = [] }: Json,
  ): Ticket {
    // A message sent twice under one clientId is kept once, and the ticket's update time stays as
    // it was.
    if (clientId && ticket.messages.some(message => message.clientId === clientId)) return ticket
    const attachments = (attachmentIds as string[]).map(id => ({ id, uploaded: false }))
    ticket.messages.push({ clientId, from, text, at: stamp(), attachments })
    return change(ticket)
  }

  function openTicket({ body, headers }: Call): Ticket {
    const createdAt = stamp()
    // The third ticket, opened on 7 March 2025 in UTC, becomes TK-20250307-0003. The count runs on
    // across days.
    const number = `TK-${createdAt.slice(0, 10).replaceAll('-', '')}-${String(tickets.length + 1).padStart(4, '0')}`
    const ticket = { ...body, number, status: 'RECEIVED', createdAt, updatedAt: createdAt, messages: [] }
    tickets.push(ticket)
    installOf.set(ticket, headers.get('x-lumeka-install'))
    return addMessage(ticket, 'USER', body)
  }

  const path = '/api/v1/support/tickets'
  const routes: Routes = {
    [`POST ${path}`]: call =>
      ownTickets(call).find(({ clientId }) => clientId === call.body.clientId) ?? openTicket(call),

    [`GET ${path}`]: call => {
      const own = ownTickets(call)
      const etag = `"${own
        .map(({ updatedAt }) => updatedAt)
        .sort()
        .at(-1)}"`
      if (call.headers.get('if-none-match') === etag) return new Response(null, { status: 304 })
      const changed = own.filter(({ updatedAt }) => updatedAt > (call.query.get('since') ?? ''))
      // Stamping the reply puts its time after every update so far. A phone that sends it back as
      // "since" gets just the later changes.
      return Response.json({ tickets: changed, at: stamp() }, { headers: { etag } })
    },

    [`POST ${path}/:number/messages`]: call => addMessage(ticketOf(call), 'USER', call.body),
    [`POST ${path}/:number/close`]: call => change(ticketOf(call), { status: 'DONE', canReopen: true }),
    [`POST ${path}/:number/reopen`]: call => change(ticketOf(call), { status: 'RECEIVED', canReopen: false }),

    [`PUT ${path}/:number/attachments/:id`]: call => {
      const ticket = change(ticketOf(call))
      const picture = ticket.messages
        .flatMap(({ attachments }) => attachments)
        .find(({ id }) => id === call.params.id)
      if (!picture) throw new Refusal(404, 'NOT_FOUND', 'Gambar tidak dikenal.')
      picture.uploaded = true
      return {}
    },
  }

  return {
    routes,
    tickets,
    /** The team answers. */
    reply(number: string, text: string): void {
      const ticket = addMessage(tickets.find(known => known.number === number)!, 'TEAM', { text })
      // The reply time is stamped before change() stamps the update, so updatedAt ends up the
      // later of the two.
      change(ticket, { status: 'IN_PROGRESS', lastReplyAt: stamp() })
    },
  }
}
