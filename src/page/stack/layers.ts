import type { ReactNode } from 'react'

/** Ends a page, dialog or sheet; the result goes to whoever opened it. */
export type Close<Result> = (result?: Result) => void

export type LayerContent<Result> = (close: Close<Result>) => ReactNode

/** A page, dialog or sheet above the first page. */
export interface Layer {
  readonly id: number
  readonly content: ReactNode
  readonly finish: Close<unknown>
}

/** The browser's history, in which each layer has one entry for the back button to leave. */
export interface BackSteps {
  count(): number
  add(): void
  /** Takes the browser a moment; then `historyMoved` must be called. */
  leave(steps: number): void
}

/** What is open above the first page, the topmost last. Knows nothing of how it is drawn. */
export function createLayers(backSteps: BackSteps) {
  let open: readonly Layer[] = []
  let newestId = 0
  let leaving = false
  let firstStep: (() => void) | undefined
  const depth = () => open.length + (firstStep ? 1 : 0)
  const watchers = new Set<(opening: boolean) => void>()

  function show(next: readonly Layer[], opening: boolean) {
    open = next
    for (const watcher of watchers) watcher(opening)
    // After closing later, so that a page opened right after a dialog closed takes over its entry: browsers skip
    // entries that a page adds without a tap, and the back button would then jump too far.
    if (opening) followInHistory()
    else setTimeout(followInHistory)
  }

  function followInHistory() {
    if (leaving) return
    const surplus = backSteps.count() - depth()
    for (let missing = -surplus; missing > 0; missing--) backSteps.add()
    if (surplus > 0) {
      leaving = true
      backSteps.leave(surplus)
    }
  }

  function historyMoved() {
    const byUser = !leaving
    leaving = false
    if (byUser && backSteps.count() < depth()) stepBack() // one step, however far it went
    followInHistory()
  }

  function stepBack() {
    if (open.length > 0) return closeFrom(open.length - 1)
    const step = firstStep
    firstStep = undefined
    step?.()
  }

  function closeFrom(place: number, result?: unknown) {
    if (place < 0 || place >= open.length) return
    const closed = open.slice(place)
    show(open.slice(0, place), false)
    for (const layer of closed) layer.finish(layer === closed[0] ? result : undefined)
  }

  function openAbove<Result>(below: readonly Layer[], content: LayerContent<Result>) {
    return new Promise<Result | undefined>(resolve => {
      const id = ++newestId
      const close: Close<Result> = result => {
        closeFrom(
          open.findIndex(layer => layer.id === id),
          result,
        )
      }
      const finish = resolve as Close<unknown>
      show([...below, { id, content: content(close), finish }], true)
    })
  }

  return {
    all: () => open,
    back: () => closeFrom(open.length - 1),
    push: <Result>(content: LayerContent<Result>) => openAbove(open, content),
    /** The topmost ends without a result, and the new one stands in its place. */
    replace<Result>(content: LayerContent<Result>) {
      const replaced = open.at(-1)
      const result = openAbove(open.slice(0, -1), content)
      replaced?.finish()
      return result
    },
    closeAll: () => closeFrom(0),
    /** A step within the first page, which the back button takes when all above it is closed. Gives what drops it. */
    addFirstStep(step: () => void) {
      firstStep = step
      followInHistory()
      return () => {
        firstStep = undefined
        setTimeout(followInHistory)
      }
    },
    historyMoved,
    watch(watcher: (opening: boolean) => void) {
      watchers.add(watcher)
      return () => {
        watchers.delete(watcher)
      }
    },
  }
}
