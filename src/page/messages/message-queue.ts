/** `elapsed`: its time was over, it was pushed away or another took its place. `withdrawn`: its page was left. */
export type MessageEnd = 'elapsed' | 'undone' | 'withdrawn'

export interface Message {
  text: string
  kind: 'info' | 'error' | 'undo'
  /** Without them it stays until it is pushed away or another message comes. */
  seconds?: number
  action?: { label: string; run: () => void }
  /** Offered under "Detail teknis". */
  detail?: string
  /** Offers "Laporkan". */
  report?: () => void
  testId?: string
  onEnd?: (how: MessageEnd) => void
}

/** One message at a time. Errors and undo bars come at once, the others wait for their turn. */
export function createMessageQueue() {
  let current: Message | undefined
  let waiting: Message[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  const watchers = new Set<() => void>()

  function put(message: Message | undefined, endOfCurrent: MessageEnd) {
    const ended = current
    clearTimeout(timer)
    current = message
    if (message?.seconds) timer = setTimeout(() => end(message, 'elapsed'), message.seconds * 1000)
    for (const watcher of watchers) watcher()
    ended?.onEnd?.(endOfCurrent)
  }

  function show(message: Message) {
    if (!current?.seconds) put(message, 'elapsed')
    else if (message.kind === 'info') waiting.push(message)
    // What can still be undone is not cut short: money would be written before its time.
    else if (message.kind === 'error' && current.kind === 'undo') waiting.unshift(message)
    else put(message, 'elapsed')
  }

  function end(message: Message, how: MessageEnd) {
    if (message === current) put(waiting.shift(), how)
    else if (waiting.includes(message)) {
      waiting = waiting.filter(other => other !== message)
      message.onEnd?.(how)
    }
  }

  return {
    current: () => current,
    all: () => (current ? [current, ...waiting] : []),
    show,
    end,
    watch(watcher: () => void) {
      watchers.add(watcher)
      return () => {
        watchers.delete(watcher)
      }
    },
  }
}
