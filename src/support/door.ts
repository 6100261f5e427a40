import { read, write } from '../app/door'
import { loadReportForm, loadSupportNews, loadTicketList } from './answers/support-pages'
import { syncPushTokenRegistration, wantsPush } from './push-token'
import { refreshSupportTicketReplies, reloadProblemReports } from './tickets/replies'
import { findSupportTicket, markTicketSeen } from './tickets/tickets'
import {
  changeTicketState,
  discardRefusedTicket,
  sendTicketReply,
  submitSupportTicket,
} from './tickets/writing'

/** Open, because an error can be reported before sign-in; everybody gets only the tickets that are theirs to see. */
export const support = {
  reportForm: read.open(loadReportForm),
  submit: write.open(submitSupportTicket),

  tickets: read.open(loadTicketList),
  reload: write.open(async env => void (await reloadProblemReports(env))),
  ticket: read.open(findSupportTicket),
  markSeen: write.open(markTicketSeen),
  reply: write.open(sendTicketReply),
  changeState: write.open(changeTicketState),
  discard: write.open(discardRefusedTicket),

  news: read.open(loadSupportNews),
  /** A push message has told of a reply. */
  lookForReplies: write.open(env => refreshSupportTicketReplies(env, true)),
  wantsPush: read.open(wantsPush),
  registerPush: write.open(syncPushTokenRegistration),
}
