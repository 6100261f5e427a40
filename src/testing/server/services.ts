import type { Call, Json, Routes } from './routes'

/** What phones hand in for the maker to read or to pass on. Here it is only kept. */
export function services() {
  const received = {
    reports: [] as Json[],
    pushTokens: [] as Json[],
    emails: [] as Json[],
    messages: [] as Json[],
  }
  /** How the relay stands, and what it answers for every message. */
  const relay = { enabled: false, available: true, status: 'SENT' }

  const keepIn = (list: Json[], asker: 'phone' | 'device') => (call: Call) => {
    call[asker]()
    list.push(call.body)
    return {}
  }

  const routes: Routes = {
    'POST /api/v1/devices/report': keepIn(received.reports, 'phone'),
    'POST /api/v1/devices/email': keepIn(received.emails, 'phone'),
    'POST /api/v1/sync/push-token': keepIn(received.pushTokens, 'device'),
    'GET /api/v1/devices/whatsapp': call =>
      call.phone() && { enabled: relay.enabled, available: relay.available },
    'POST /api/v1/devices/whatsapp/send': call => {
      call.phone()
      const messages = call.body.messages as Json[]
      received.messages.push(...messages)
      return { results: messages.map(({ id }) => ({ id, status: relay.status })) }
    },
  }

  return { routes, ...received, relay }
}
