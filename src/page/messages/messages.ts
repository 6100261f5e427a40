import { useEffect, useRef, useSyncExternalStore } from 'react'
import { AppError, errorMessageText } from '../../shared/errors'
import { useUnsaved } from '../stack/layer-place'
import { createMessageQueue, type Message, type MessageEnd } from './message-queue'

const queue = createMessageQueue()

/** What names the next step is gone too soon after the usual four seconds. */
const secondsToRead = (text: string) => Math.max(4, Math.ceil(text.length / 15))

/** A short message at the lower edge. */
export function showInfoSnackbar(text: string) {
  queue.show({ text, kind: 'info', seconds: secondsToRead(text) })
}

/** News that waits to be seen, with the way to it. */
export function showNoticeSnackbar(text: string, action: Message['action']) {
  queue.show({ text, kind: 'info', action })
}

let errorsSaid = 0

/** By this, what goes on by itself after a while sees whether something went wrong meanwhile. */
export const countErrorsSaid = () => errorsSaid

/** Says what went wrong. Recording it is up to whoever caught it. */
export function showErrorSnackbar(error: unknown) {
  errorsSaid++
  const text = errorMessageText(error)
  const detail = error instanceof AppError ? error.detail : undefined
  const seconds = detail ? 12 : secondsToRead(text)
  queue.show({ text, kind: 'error', seconds, detail, report: reportOf(error) })
}

let reportProblemHook: ((message: string) => void) | undefined

/** From now on unexpected errors offer "Laporkan". Gives the function that ends it. */
export function offerProblemReports(take: (message: string) => void) {
  reportProblemHook = take
  return () => {
    if (reportProblemHook === take) reportProblemHook = undefined
  }
}

/** Reports an error that is our fault; none for the group's rules saying no, or when nobody takes reports. */
export function reportOf(error: unknown) {
  const take = reportProblemHook
  return take && !(error instanceof AppError) ? () => take(errorMessageText(error)) : undefined
}

/**
 * Holds something back for ten seconds in which it can be undone. Only `elapsed` means go on:
 * `undone` when the person tapped "Urungkan", `withdrawn` when the page was left meanwhile.
 */
export function useUndoBar() {
  const shown = useRef<Message>(undefined)
  const noteHeldBack = useUnsaved<boolean>()
  useEffect(() => {
    const end = (how: MessageEnd) => shown.current && queue.end(shown.current, how)
    // Behind another program nobody can undo any more, and the phone may end this one before it has written.
    const hide = () => document.hidden && end('elapsed')
    document.addEventListener('visibilitychange', hide)
    return () => {
      document.removeEventListener('visibilitychange', hide)
      end('withdrawn')
    }
  }, [])
  return async (text: string, testId?: string) => {
    noteHeldBack(false, true) // the back button asks first, though perhaps nothing was typed
    const end = await new Promise<MessageEnd>(onEnd => {
      shown.current = { text, kind: 'undo', seconds: 10, testId, onEnd }
      queue.show(shown.current)
    })
    if (end === 'undone') noteHeldBack(false, false)
    return end
  }
}

/** Something waits that can still be undone, and is saved then. */
export const isHoldingBack = () => queue.all().some(({ kind }) => kind === 'undo')

export const useCurrentMessage = () => useSyncExternalStore(queue.watch, queue.current)

export const endMessage = queue.end

/** Takes away what speaks of something that the person has just left; with a kind, only a message of that kind. */
export function hideMessage(kind?: Message['kind']) {
  const shown = queue.current()
  if (shown && (!kind || shown.kind === kind)) queue.end(shown, 'withdrawn')
}

let saidBefore: readonly Message[] = []

/** The books or the session have changed: what is said from now on speaks of that. */
export function noteChange() {
  saidBefore = queue.all()
}

/** Another officer has the phone: nothing is left over that was said before the change that brought them. */
export function dropEarlierMessages() {
  for (const message of saidBefore) queue.end(message, 'withdrawn')
}
