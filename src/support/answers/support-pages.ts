import type { AppEnv } from '../../app/environment'
import { findBarrier } from '../../core/barriers'
import { loadSyncSettings } from '../../core/sync-settings'
import { collectDiagnostics, diagnosticsText, type ReportPlace } from '../diagnostics'
import { wantsPush } from '../push-token'
import { loadReplyNotice } from '../tickets/replies'
import { isTicketUnread, listSupportTickets } from '../tickets/tickets'
import { requiresWhatsApp } from '../tickets/writing'

export const loadTicketList = (env: AppEnv) => ({
  tickets: listSupportTickets(env).map(ticket => {
    const { messages, ...row } = ticket
    return { ...row, isUnread: isTicketUnread(env.db, ticket) }
  }),
  barrier: findBarrier(env.apiAccess, 'server', env.session),
})

export const loadReportForm = async (env: AppEnv, place: ReportPlace) => ({
  barrier: findBarrier(env.apiAccess, 'server', env.session),
  asksForWhatsApp: requiresWhatsApp(env),
  diagnostics: diagnosticsText(await collectDiagnostics(env, place)),
})

/** What the page acts on by itself while somebody is signed in. */
export const loadSupportNews = (env: AppEnv) => ({
  reply: loadReplyNotice(env),
  wantsPush: wantsPush(env),
  /** After each run of the synchronisation the server is told again what it has missed. */
  syncedAt: loadSyncSettings(env.db).lastPullAt,
})
