import {
  type FocusEvent,
  type FocusEventHandler,
  type MouseEvent,
  type ReactNode,
  startTransition,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { askWhatWasPutOff } from '../door'
import { FaultBoundary } from '../fault'
import { MessagePlace } from '../messages/message-bar'
import { hideMessage, isHoldingBack } from '../messages/messages'
import { createArrivals } from './arrivals'
import { type LayerPlace, LayerPlaceContext, useLayerPlace } from './layer-place'
import { createLayers, type Layer } from './layers'
import styles from './stack.module.css'
import { useTapShield } from './tap-shield'

export type { Close } from './layers'

const layers = createLayers({
  count: () => history.state?.layers ?? 0,
  add: () => history.pushState({ layers: (history.state?.layers ?? 0) + 1 }, ''),
  leave: steps => history.go(-steps),
})

/**
 * Opens a page, dialog or sheet and waits for its result; none when it was left with the back button.
 * `const id = await push<string>(close => <MemberForm close={close} />)`
 */
export const push = layers.push

/** Opens a page in place of the topmost one, which ends without a result. */
export const replace = layers.replace

/** For what must not disturb: whether anything lies over the first page, and a call whenever that may have changed. */
export const hasOpenPages = () => layers.all().length > 0
export const watchOpenPages = layers.watch

/** Something was to be saved, and nobody has heard yet that it is. */
export const isSaving = () => layers.isSaving() || isHoldingBack()

/** What asks the person before a page is left on which something was filled in and isn't saved yet. */
export const askBeforeLeaving = layers.askBeforeLeaving

/** While `isAside`, the first page has a step of its own for the back button to take before it leaves the program. */
export function useBackStep(isAside: boolean, goBack: () => void) {
  const { isFirst } = useLayerPlace()
  const back = useEffectEvent(goBack)
  useEffect(() => (isAside && isFirst ? layers.addFirstStep(back) : undefined), [isAside, isFirst])
}

/**
 * Holds the first page and everything opened above it. Pages below stay as they are, scrolled where they were.
 * Give it a `key` of first screen and user: with a new one, all that was open closes.
 */
export function PageStack({ children }: { children: ReactNode }) {
  const [shown, setShown] = useState<readonly Layer[]>([])
  // From the tap until the page is there. `useTransition` would tell it too, but draw the whole stack once more first.
  const opening = useRef<ReturnType<typeof setTimeout>>(undefined)
  const [takesLong, setTakesLong] = useState(false)
  /** What is open isn't drawn yet. */
  const isChanging = useRef(false)
  const tapShield = useTapShield()
  const frames = useRef<HTMLDivElement>(null)
  const focusPlaces = useRef(new WeakMap<Element, HTMLElement>())

  useEffect(() => {
    const unwatch = layers.watch(opens => {
      const next = layers.all()
      isChanging.current = true
      // What opens may still wait for its answers; until they are there, the page before it stays in view.
      if (opens) {
        opening.current ??= setTimeout(() => setTakesLong(true), 300)
        startTransition(() => setShown(next))
      } else {
        hideMessage('error') // it spoke of what has just closed, and would lie over the page below
        setShown(next)
      }
    })
    window.addEventListener('popstate', layers.historyMoved)
    window.addEventListener('click', layers.used, true)
    window.addEventListener('beforeunload', askBeforeUnload)
    return () => {
      unwatch()
      window.removeEventListener('popstate', layers.historyMoved)
      window.removeEventListener('click', layers.used, true)
      window.removeEventListener('beforeunload', askBeforeUnload)
      layers.closeAll()
    }
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is shown now has arrived
  useLayoutEffect(() => {
    tapShield.pageChanged(opening.current !== undefined)
    clearTimeout(opening.current)
    opening.current = undefined
    isChanging.current = false
    setTimeout(layers.wereDrawn) // after the presses that came while it was drawn
    setTakesLong(false)
    skipWhatIsHidden(frames.current!.children)
    focusTopmost(frames.current!.lastElementChild!, focusPlaces.current)
    askWhatWasPutOff()
  }, [shown])

  const takeTap = (event: MouseEvent) => {
    if (!isChanging.current) return tapShield.noteTap(event)
    // A second tap would open twice what is on its way, or save twice what has closed and is still on screen. Nor may
    // the browser send the form around a button.
    event.stopPropagation()
    event.preventDefault()
  }

  const rememberFocus = ({ target, currentTarget }: FocusEvent<HTMLElement>) =>
    focusPlaces.current.set(currentTarget, target as HTMLElement)

  return (
    <main className={styles.stack} onClickCapture={takeTap}>
      <div ref={frames}>
        <LayerFrame covered={shown.length > 0} onFocus={rememberFocus}>
          {children}
        </LayerFrame>
        {shown.map(layer => (
          <LayerFrame key={layer.id} layer={layer} covered={layer !== shown.at(-1)} onFocus={rememberFocus}>
            {layer.content}
          </LayerFrame>
        ))}
      </div>
      {tapShield.element}
      {takesLong && <div className={styles.waiting} role="progressbar" aria-label="Memuat" />}
    </main>
  )
}

/** Here the browser asks, in its own words. */
function askBeforeUnload(event: BeforeUnloadEvent) {
  layers.stay()
  if (!layers.hasUnsaved() && !isHoldingBack()) return
  event.preventDefault()
  event.returnValue = true // for browsers before 2023
}

interface LayerFrameProps {
  /** None for the first page. */
  layer?: Layer
  covered: boolean
  onFocus: FocusEventHandler
  children: ReactNode
}

function LayerFrame({ layer, covered, onFocus, children }: LayerFrameProps) {
  const frame = useRef<HTMLDivElement>(null)
  const place = useMemo<LayerPlace>(
    () => ({
      id: layer?.id,
      isFirst: !layer,
      back: layers.back,
      isOpen: () => (layer ? layers.all().includes(layer) : frame.current !== null),
      isBuried: () => frame.current !== null && countPagesOver(frame.current) > 1,
      noteChange(field, change) {
        if (layer && frame.current && isPage(frame.current)) layers.noteChange(layer, field, change)
      },
      forgetChanges(field) {
        if (layer) layers.forgetChanges(layer, field)
      },
      wasDiscarded: () => layer?.isDiscarded === true,
      beginSaving: () => layers.beginSaving(layer),
      arrivals: createArrivals(),
    }),
    [layer],
  )
  return (
    <div ref={frame} className={styles.layer} inert={covered} aria-hidden={covered} onFocus={onFocus}>
      <MessagePlace floating />
      <LayerPlaceContext value={place}>
        <FaultBoundary>{children}</FaultBoundary>
      </LayerPlaceContext>
    </div>
  )
}

/** What lies below a page keeps its place, but costs the browser nothing until it is seen again. Below a dialog it shows. */
function skipWhatIsHidden(frames: HTMLCollection) {
  for (const frame of frames as HTMLCollectionOf<HTMLElement>)
    frame.style.contentVisibility = countPagesOver(frame) > 0 ? 'hidden' : ''
}

function countPagesOver({ nextElementSibling: next }: Element): number {
  if (!next) return 0
  return countPagesOver(next) + (isPage(next) ? 1 : 0)
}

/** Not a dialog or a sheet. */
const isPage = (frame: Element) => frame.querySelector(':scope > [data-page]') !== null

/** The topmost layer has the focus: at first on its heading, later where it was before something covered it. */
function focusTopmost(frame: Element, focusPlaces: WeakMap<Element, HTMLElement>) {
  for (const target of [focusPlaces.get(frame), frame.querySelector<HTMLElement>('dialog, h1')]) {
    if (frame.contains(document.activeElement)) return
    target?.focus({ preventScroll: true }) // does nothing when it is gone, hidden or disabled by now
  }
}
