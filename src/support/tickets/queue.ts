import type { AppEnv } from '../../app/environment'
import { ApiError, AppError } from '../../shared/errors'
import { oneAtATime } from '../one-at-a-time'
import { callSupport, postTicket, ticketPath } from './requests'
import {
  discardQueuedTicket,
  picturePath,
  type QueueEntry,
  readSupportQueue,
  updateQueuedEntries,
} from './stores'

/**
 * Sends what waits, in its order; answers how many entries are done. It never fails: each step that succeeded is
 * noted, and the next run goes on from there.
 */
export const flushSupportTicketQueue = oneAtATime(0, async env => {
  let completed = 0
  for (const entry of readSupportQueue(env.db).filter(({ error }) => !error)) {
    try {
      await sendEntry(env, entry)
      completed++
    } catch (error) {
      if (!isRefusedForGood(error, entry.kind === 'ticket')) break
      const { code, message, status } = error
      updateQueuedEntries(env.db, entry.clientId, { error: { code, message, status } })
    }
  }
  return completed
})

/** A token that holds no longer says nothing about what was sent. Too many reports are refused; all else waits. */
function isRefusedForGood(error: unknown, isReport = false): error is ApiError {
  if (!(error instanceof ApiError) || error.status >= 500 || error.status === 401) return false
  return error.status !== 429 || isReport
}

async function sendEntry(env: AppEnv, entry: QueueEntry): Promise<void> {
  const { clientId, files } = entry
  const number = entry.sent ? entry.number! : await sendBody(env, entry)
  for (const [place, pictureId] of files.entries()) {
    await sendPicture(env, number, pictureId)
    updateQueuedEntries(env.db, clientId, { files: files.slice(place + 1) })
    env.files.delete(picturePath(pictureId))
  }
  discardQueuedTicket(env, clientId)
}

async function sendBody(env: AppEnv, { kind, clientId, number, body }: QueueEntry): Promise<string> {
  const answered = await postTicket(env, kind === 'ticket' ? '' : `${ticketPath(number!)}/messages`, body)
  updateQueuedEntries(env.db, clientId, { sent: true, number: answered })
  return answered
}

/** A picture that is gone, or that the server doesn't want, doesn't hold its report up. */
async function sendPicture(env: AppEnv, number: string, pictureId: string): Promise<void> {
  const bytes = env.files.get(picturePath(pictureId))
  if (!bytes) return
  try {
    await callSupport(env, 'PUT', `${ticketPath(number)}/attachments/${pictureId}`, {
      bytes,
      contentType: 'image/jpeg',
      timeoutMs: 60_000,
    })
  } catch (error) {
    if (!isRefusedForGood(error)) throw new AppError('SERVER_BUSY', 'Server sibuk')
  }
}
