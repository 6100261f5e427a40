import type { ReactNode } from 'react'
import { type BrowserHistory, createBackSteps } from './back-steps'

/** Ends a page, dialog or sheet; the result goes to whoever opened it. */
export type Close<Result> = (result?: Result) => void

export type LayerContent<Result> = (close: Close<Result>) => ReactNode

/** A page, dialog or sheet above the first page. */
export interface Layer {
  readonly id: number
  readonly content: ReactNode
  readonly finish: Close<unknown>
  /** What a person filled in here and hasn't saved: each field, with what it held before. */
  readonly unsaved: Map<string, unknown>
  /** The person chose to lose it. */
  isDiscarded?: boolean
}

/** What a field held and holds. */
export interface Change<Value> {
  before: Value
  now: Value
  isSame?: (one: Value, other: Value) => boolean
}

/** What is open above the first page, the topmost last. Knows nothing of how it is drawn. */
export function createLayers(history: BrowserHistory) {
  let open: readonly Layer[] = []
  let newestId = 0
  let firstStep: (() => void) | undefined
  let mayLeave = async (_isBeingSaved: boolean) => true
  let asked: { layer: Layer; isBeingSaved: boolean } | undefined
  const saves = new Set<{ layer?: Layer }>()
  const hasUnsaved = ({ unsaved }: Layer) => unsaved.size > 0
  const isBeingSaved = (layer: Layer) => [...saves].some(save => save.layer === layer)
  // What isn't saved has an entry of its own, which the question takes over: pressed once more, the back button closes
  // the question and not the program.
  const depth = () => open.length + open.filter(hasUnsaved).length + (firstStep ? 1 : 0)
  let isClosing = false
  const backSteps = createBackSteps(history, {
    count: depth,
    takeBack: stepBack,
    areClosing: () => isClosing,
  })
  const watchers = new Set<(opening: boolean) => void>()

  function show(next: readonly Layer[], opening: boolean) {
    open = next
    isClosing ||= !opening
    for (const watcher of watchers) watcher(opening)
    backSteps.follow()
  }

  function stepBack() {
    if (open.length > 0) return void leaveTopmost()
    const step = firstStep
    firstStep = undefined
    step?.()
  }

  /** For every way back of the person's own. Whoever opened the layer closes it without a question. */
  async function leaveTopmost() {
    const layer = open.at(-1)
    if (!layer) return
    if (hasUnsaved(layer)) {
      const willBeKept = isBeingSaved(layer)
      asked = { layer, isBeingSaved: willBeKept }
      const leaves = await mayLeave(willBeKept)
      asked = undefined
      if (!leaves) return
      layer.isDiscarded = !willBeKept
    }
    closeFrom(open.indexOf(layer))
  }

  function noteChange<Value>({ unsaved }: Layer, field: string, change: Change<Value>) {
    const { before, now, isSame = Object.is } = change
    if (!unsaved.has(field)) unsaved.set(field, before)
    if (isSame(unsaved.get(field) as Value, now)) unsaved.delete(field)
    backSteps.used()
  }

  function forgetChanges(layer: Layer, field?: string) {
    if (!hasUnsaved(layer)) return
    if (field) layer.unsaved.delete(field)
    else layer.unsaved.clear()
    if (asked?.layer === layer && !hasUnsaved(layer)) closeAbove(layer) // the question has no point any more
    backSteps.follow()
  }

  function beginSaving(layer?: Layer) {
    const save = { layer }
    saves.add(save)
    return () => {
      saves.delete(save)
      // It said that this is still being saved.
      if (layer && asked?.layer === layer && asked.isBeingSaved && !isBeingSaved(layer)) closeAbove(layer)
    }
  }

  const closeAbove = (layer: Layer) => closeFrom(open.indexOf(layer) + 1)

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
      show([...below, { id, content: content(close), finish, unsaved: new Map() }], true)
    })
  }

  return {
    all: () => open,
    back: () => void leaveTopmost(),
    push: <Result>(content: LayerContent<Result>) => openAbove(open, content),
    /** The topmost ends without a result, and the new one stands in its place. */
    replace<Result>(content: LayerContent<Result>) {
      const replaced = open.at(-1)
      const result = openAbove(open.slice(0, -1), content)
      replaced?.finish()
      return result
    },
    closeAll() {
      saves.clear() // a worker that was ended tells of none that it is over
      closeFrom(0)
      isClosing = false // nobody draws it any more
    },
    /** The screen shows what is open, and nothing else. */
    wereDrawn() {
      isClosing = false
      backSteps.follow()
    },
    /** A step within the first page, which the back button takes when all above it is closed. Gives what drops it. */
    addFirstStep(step: () => void) {
      firstStep = step
      backSteps.follow()
      return () => {
        firstStep = undefined
        backSteps.follow()
      }
    },
    historyMoved: backSteps.moved,
    stay: backSteps.stay,
    used: backSteps.used,
    noteChange,
    /** What a layer, or one field of it, held is saved or gone. */
    forgetChanges,
    beginSaving,
    isSaving: () => saves.size > 0,
    /** Whoever closes the program now loses something. */
    hasUnsaved: () => saves.size > 0 || open.some(hasUnsaved),
    /** Asks the person before a layer is left that holds what isn't saved, or is being saved right now. */
    askBeforeLeaving(ask: typeof mayLeave) {
      mayLeave = ask
    },
    watch(watcher: (opening: boolean) => void) {
      watchers.add(watcher)
      return () => {
        watchers.delete(watcher)
      }
    },
  }
}
