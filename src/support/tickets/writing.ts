/*
 * Turns reports, replies and state changes into calls for the support team. Reports and replies
 * share one road: the text is checked, the entry gets an id made on the phone, `queueAndSend`
 * stores it in the queue and flushes that queue at once. An entry that then carries an error is
 * discarded and its error thrown; one without stays for a later flush. Closing and reopening
 * bypass the queue and post directly. Functions that take an existing ticket look it up first and
 * throw a not-found error without it.
 */
import type { AppEnv } from '../../app/environment'
import { requireServer, serverToken } from '../../core/api-client'
import { newId } from '../../core/ids'
import { nowIso } from '../../core/time'
import { AppError, newInvalidError, newNotFoundError } from '../../shared/errors'
import { ticketCategories, ticketLimits } from '../../shared/labels/support'
import { stripPhotoMetadata } from '../../shared/photo-metadata'
import { trimToNull } from '../../shared/text'
import { collectDiagnostics, type ReportPlace } from '../diagnostics'
import { flushSupportTicketQueue } from './queue'
import { postTicket, ticketPath } from './requests'
import {
  discardQueuedTicket,
  findQueueEntry,
  picturePath,
  type QueueEntry,
  readSupportQueue,
  saveSupportQueue,
} from './stores'
import { findSupportTicket, type SupportTicket } from './tickets'

export interface ProblemReport {
  /**
   * Undefined or empty is refused; a code that `ticketCategories` doesn't list is sent as 'OTHER'.
   */
  category: string | undefined
  text: string
  /**
   * Blank is accepted only when the phone has a server token, and is then sent as null.
   */
  whatsapp: string
  /** As JPEG. They come with the report, and are the queue's from then on. */
  pictures: readonly Uint8Array<ArrayBuffer>[]
  /** Left out when the technical information shall not go along. */
  diagnosticsOf?: ReportPlace
}

export interface TicketSubmission {
  /**
   * Made on the phone, so the report can be found by it before the server has given a number.
   */
  clientId: string
  /** None while the report waits for a network. */
  number: string | undefined
}

/** Without a token the team knows nothing of the phone, and needs a way to reach whoever wrote. */
export const requiresWhatsApp = ({ apiAccess }: AppEnv): boolean => serverToken(apiAccess) === undefined

export async function submitSupportTicket(env: AppEnv, report: ProblemReport): Promise<TicketSubmission> {
  // Comes before anything is stored, so a refused report leaves no pictures and no queue entry
  // behind.
  requireSoundReport(env, report)
  const diag = report.diagnosticsOf ? await collectDiagnostics(env, report.diagnosticsOf) : null
  const clientId = newId()
  // The same ids go into the body as `attachmentIds` and into the entry as `files`, so the entry
  // knows which stored pictures belong to it.
  const files = report.pictures.map(bytes => saveTicketPicture(env, bytes))
  const body = {
    clientId,
    category: ticketCategories.some(({ code }) => code === report.category) ? report.category : 'OTHER',
    text: report.text.trim(),
    diag,
    reporterUserId: env.session?.id ?? null,
    reporterName: env.session?.name ?? null,
    whatsapp: trimToNull(report.whatsapp),
    attachmentIds: files,
  }
  await queueAndSend(env, { kind: 'ticket', clientId, at: nowIso(), body, files })
  // Looked up only after the flush, since a number can't be known earlier; optional chaining
  // leaves it undefined while there is none.
  return { clientId, number: findSupportTicket(env, clientId)?.number }
}

/**
 * The first failed check throws, so the order decides which message a report with several faults
 * gets.
 */
function requireSoundReport(env: AppEnv, { category, text, whatsapp, pictures }: ProblemReport): void {
  requireServer(env.apiAccess)
  if (!category) throw newInvalidError('Pilih jenis kendala dulu.')
  requireLength(text, 10, 'Ceritakan sedikit lebih panjang (paling sedikit 10 huruf).', 'Cerita')
  if (requiresWhatsApp(env) && whatsapp.trim() === '')
    throw new AppError('WHATSAPP_REQUIRED', 'Isi nomor WhatsApp supaya tim bisa menghubungi Anda.')
  if (pictures.length > ticketLimits.pictures)
    throw new AppError('TOO_MANY_PICTURES', 'Paling banyak 3 gambar.')
}

function requireLength(text: string, least: number, tooShort: string, what: string): void {
  // Spreading counts code points, not UTF-16 units, so an emoji such as 👍 counts 1 instead of 2.
  // Spaces at the ends don't count: "  rusak  " has 5 letters and fails a minimum of 10.
  const { length } = [...text.trim()]
  if (length < least) throw new AppError('TEXT_TOO_SHORT', tooShort)
  if (length > ticketLimits.letters)
    throw new AppError('TEXT_TOO_LONG', `${what} terlalu panjang (paling banyak 2.000 huruf).`)
}

function saveTicketPicture({ files }: AppEnv, bytes: Uint8Array<ArrayBuffer>): string {
  const id = crypto.randomUUID()
  // Metadata is stripped before the bytes are stored, so the picture waiting in the queue no
  // longer has it either.
  files.put(picturePath(id), stripPhotoMetadata(bytes))
  return id
}

/** What can't leave the phone waits; what the server refuses at once is taken back, and its refusal is thrown. */
async function queueAndSend(env: AppEnv, entry: QueueEntry): Promise<void> {
  // Stored before the first attempt to send, so a report survives when the flush doesn't get
  // through. It goes to the end, behind what already waits.
  saveSupportQueue(env.db, [...readSupportQueue(env.db), entry])
  await flushSupportTicketQueue(env)
  // Read again after the flush, which may have changed the queue. Both a missing entry and one
  // without an error count as success here: the caller isn't told which.
  const error = findQueueEntry(env.db, entry.clientId)?.error
  if (!error) return
  discardQueuedTicket(env, entry.clientId)
  throw new AppError(error.code, error.message)
}

function requireTicket(env: AppEnv, key: string): SupportTicket {
  const ticket = findSupportTicket(env, key)
  if (!ticket) throw newNotFoundError('Laporan')
  return ticket
}

export async function sendTicketReply(env: AppEnv, number: string, text: string): Promise<void> {
  requireTicket(env, number)
  // With a minimum of 1 after trimming, a reply of spaces alone is refused.
  requireLength(text, 1, 'Tulis balasan dulu.', 'Balasan')
  const clientId = crypto.randomUUID()
  const body = { clientId, text: text.trim(), attachmentIds: [] }
  await queueAndSend(env, { kind: 'reply', clientId, number, at: nowIso(), body, files: [] })
}

/** This needs the server: it isn't queued. */
export async function changeTicketState(
  env: AppEnv,
  number: string,
  action: 'close' | 'reopen',
): Promise<void> {
  requireTicket(env, number)
  await postTicket(env, `${ticketPath(number)}/${action}`, {})
}

/**
 * The queue is keyed by `clientId`, so the ticket found by `key` is translated to that first.
 */
export const discardRefusedTicket = (env: AppEnv, key: string): void =>
  discardQueuedTicket(env, requireTicket(env, key).clientId)
