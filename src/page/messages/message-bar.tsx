/*
 * Draws the queue's current message into whichever registered place stands last in the document. A
 * mounted `MessagePlace` enters its element in a set shared by the module, and a change to that
 * set makes `Bar` look for the frontmost place again and move its portal there. Swiping and the
 * buttons end the message in the queue, which then moves on to the next.
 */
import { useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { Button } from '../buttons/button'
import { showTechnicalDetail } from '../dialogs/dialogs'
import { useSwipeAway } from '../swipe-away'
import styles from './message-bar.module.css'
import type { Message } from './message-queue'
import { endMessage, useCurrentMessage } from './messages'

const places = new Set<Element>()
/**
 * Room for one subscriber: a second `Bar` mounted at the same time would take the first one's
 * callback away.
 */
let placesChanged: (() => void) | undefined

/**
 * React calls the returned function when the element goes. Being one function for all renders, it
 * isn't detached and attached again at each of them.
 */
function offerPlace(place: HTMLDivElement) {
  places.add(place)
  placesChanged?.()
  return () => {
    places.delete(place)
    placesChanged?.()
  }
}

function watchPlaces(changed: () => void) {
  placesChanged = changed
  return () => {
    placesChanged = undefined
  }
}

/** What was opened last stands last in the document. */
const frontmostPlace = () =>
  [...document.querySelectorAll('[data-message-place]')].findLast(place => places.has(place))

/**
 * Where a page, dialog or sheet makes room for a message, which so covers nothing. Over a page that has no such place
 * it floats.
 */
export const MessagePlace = ({ floating }: { floating?: boolean }) => (
  <div
    ref={offerPlace}
    className={styles.place}
    data-message-place=""
    data-floating={floating}
    aria-live="polite"
  />
)

/** Shows the messages, one at a time. */
export function MessageBar() {
  const message = useCurrentMessage()
  // Another text makes a new bar, so the animation of the time left starts from its beginning.
  return message && <Bar key={message.text} message={message} />
}

function Bar({ message }: { message: Message }) {
  const place = useSyncExternalStore(watchPlaces, frontmostPlace)
  // Pushing an undo bar away means going on at once, not undoing: it ends as `elapsed`, as if its
  // time had run out.
  const swipeAway = useSwipeAway(() => endMessage(message, 'elapsed'))
  // Nothing is drawn then, but the message stays in the queue and its time runs on.
  if (!place) return null
  return createPortal(
    <div
      {...swipeAway}
      className={styles.bar}
      role={message.kind === 'error' ? 'alert' : undefined}
      data-testid={message.testId && `${message.testId}-bar`}
    >
      <p>{message.text}</p>
      <BarAction message={message} />
      {message.kind === 'undo' && (
        <span className={styles.timeLeft} style={{ animationDuration: `${message.seconds}s` }} />
      )}
    </div>,
    place,
  )
}

function BarAction({ message }: { message: Message }) {
  const { kind, text, detail, report, testId } = message
  if (kind === 'undo')
    return (
      <div>
        <Button variant="text" onClick={() => endMessage(message, 'undone')} testId={testId}>
          Urungkan
        </Button>
        <Button
          variant="text"
          onClick={() => endMessage(message, 'elapsed')}
          testId={testId && `${testId}-skip`}
        >
          Simpan sekarang
        </Button>
      </div>
    )
  // One button at most: a detail goes before the message's own action, and that before a report.
  const action = detail
    ? { label: 'Detail teknis', run: () => showTechnicalDetail(text, detail) }
    : (message.action ?? (report && { label: 'Laporkan', run: report }))
  if (!action) return null
  const take = () => {
    // Ended first, so that a message shown by the action doesn't have to wait behind this one.
    endMessage(message, 'elapsed')
    action.run()
  }
  return (
    <Button variant="text" onClick={take} testId={testId}>
      {action.label}
    </Button>
  )
}
