/*
 * Checks with a faked clock which message is shown, which waits and how each end is reported.
 * Every test takes a fresh queue from `aQueue`, shows messages, moves the time on and compares the
 * current text or the recorded pairs of text and end.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createMessageQueue, type Message, type MessageEnd } from './message-queue'

beforeEach(() => void vi.useFakeTimers())

function aQueue() {
  const queue = createMessageQueue()
  const ends: [string, MessageEnd][] = []
  const show = (text: string, kind: Message['kind'], seconds = 4) => {
    const message: Message = { text, kind, seconds, onEnd: how => void ends.push([text, how]) }
    queue.show(message)
    // Handed back because the queue finds a message by identity, not by its text.
    return message
  }
  return { queue, ends, show, text: () => queue.current()?.text }
}

test('messages wait for their turn, an error comes at once', () => {
  const { show, text } = aQueue()
  show('saved', 'info')
  show('sent', 'info')
  expect(text()).toBe('saved')
  show('refused', 'error')
  expect(text()).toBe('refused')
  vi.advanceTimersByTime(4000)
  // "saved" doesn't come back: the error has ended it, so "sent" is next.
  expect(text()).toBe('sent')
  vi.advanceTimersByTime(4000)
  expect(text()).toBeUndefined()
})

test('what can be undone keeps its ten seconds when an error comes', () => {
  const { show, text, ends } = aQueue()
  show('paying', 'undo', 10)
  show('refused', 'error')
  vi.advanceTimersByTime(9900)
  expect([text(), ends]).toEqual(['paying', []])
  // 9900 + 100 ms make the full ten seconds; only then does the waiting error appear.
  vi.advanceTimersByTime(100)
  expect([text(), ends]).toEqual(['refused', [['paying', 'elapsed']]])
})

test('an undone or withdrawn payment is not reported as elapsed too', () => {
  const { queue, show, ends } = aQueue()
  const first = show('first', 'undo', 10)
  queue.end(first, 'undone')
  const second = show('second', 'undo', 10)
  queue.end(second, 'withdrawn')
  // The message is neither current nor waiting by now, so a second end must report nothing.
  queue.end(second, 'withdrawn')
  vi.advanceTimersByTime(20_000)
  expect(ends).toEqual([
    ['first', 'undone'],
    ['second', 'withdrawn'],
  ])
})

test('a notice stays for as long as nothing else is said, and holds nothing up', () => {
  const { queue, show, text } = aQueue()
  // Past the helper, which would give it four seconds.
  queue.show({ text: 'answered', kind: 'info' })
  vi.advanceTimersByTime(60_000)
  expect(text()).toBe('answered')
  show('saved', 'info')
  expect(text()).toBe('saved')
})
