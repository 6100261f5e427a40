import { hashKey, type Query, QueryClient, useSuspenseQuery } from '@tanstack/react-query'
import {
  createContext,
  startTransition,
  useContext,
  useDeferredValue,
  useEffect,
  useMemo,
  useState,
} from 'react'
import type { AnswerOf, ArgsOf, Entry } from '../app/door'
import type { Doors } from '../doors'
import { AppError } from '../shared/errors'
import { recordError } from './fault-record'
import { useOneAtATime } from './feedback'
import { line } from './line'
import { hideMessage, noteChange, showErrorSnackbar, showInfoSnackbar } from './messages/messages'
import { type LayerPlace, useLayerPlace, useOnItsWay } from './stack/layer-place'

type Feature = keyof Doors
type Named<F extends Feature, Kind extends 'read' | 'write'> = {
  [E in keyof Doors[F]]: Doors[F][E] extends Entry<Kind, never, unknown> ? E : never
}[keyof Doors[F]] &
  string
type Args<F extends Feature, E extends keyof Doors[F]> = ArgsOf<Doors[F][E]>
/** What an entry answers, as it arrives on the page. */
export type Answer<F extends Feature, E extends keyof Doors[F]> = AnswerOf<Doors[F][E]>

type Question = [feature: string, entry: string, args: unknown[]]

/** The answers on screen. The worker is on this device: no network is needed, and nothing grows old by itself. */
export const answers = new QueryClient({
  defaultOptions: { queries: { networkMode: 'always', retry: false, staleTime: Number.POSITIVE_INFINITY } },
})

let refreshing: Promise<unknown> = Promise.resolve()
let refreshes = 0

export const countRefreshes = () => refreshes

/** After which refresh the tab around it was opened: behind another tab it heard of none. */
export const TabOpenedAtContext = createContext(0)

/** Drops the answers that nobody shows and asks the others again. Those still on their way come from after the change. */
export function refreshAnswers(): Promise<unknown> {
  refreshes++
  noteChange()
  answers.removeQueries({ type: 'inactive', fetchStatus: 'idle' })
  answers.invalidateQueries({ refetchType: 'none' })
  refreshing = answers.refetchQueries({ type: 'active', predicate: isWanted })
  return refreshing
}

/** A buried page asks again only once it is the next to be seen: a payment shall not wait for the board and the home. */
const isWanted = ({ state, meta }: Query) =>
  state.isInvalidated && !(meta?.place as LayerPlace | undefined)?.isBuried()

export const askWhatWasPutOff = () =>
  void answers.refetchQueries({ type: 'active', fetchStatus: 'idle', predicate: isWanted })

/** Asks once, outside of what is on screen: for a tap that needs an answer. */
export const ask = <F extends Feature, E extends Named<F, 'read'>>(
  feature: F,
  entry: E,
  ...args: Args<F, E>
) => line().ask(feature, entry, args) as Promise<Answer<F, E>>

/** Sets off what nobody asked for and nobody waits for: nothing is said of it, and no screen is drawn anew for it. */
export function actQuietly<F extends Feature, E extends Named<F, 'write'>>(
  feature: F,
  entry: E,
  ...args: Args<F, E>
): void {
  line()
    .ask(feature, entry, args)
    .catch(error => recordError(error, 'page'))
}

/** The answer to a question, kept fresh while it is on screen. */
export function useAnswer<F extends Feature, E extends Named<F, 'read'>>(
  feature: F,
  entry: E,
  ...args: Args<F, E>
): Answer<F, E> {
  useContext(TabOpenedAtContext) // a tab that opens again would show for a moment what was true when it was left
  // Deferred on both ways: while new arguments wait for their answer, and while what a new answer brings onto
  // the screen waits for its own, the old picture stays.
  const newest = useSame<Question>([feature, entry, args])
  const question = useDeferredValue(newest)
  useOnItsWay(question !== newest)
  const place = useLayerPlace()
  const { data, error } = useSuspenseQuery(
    {
      queryKey: [place.id, question], // a page that opens must not begin with the old answer of a buried one
      queryFn: async () => (await line().ask(...question)) ?? null,
      meta: { place },
    },
    answers,
  )
  useFailureShown(error)
  return useDeferredValue(data) as Answer<F, E>
}

/** A page that is about to close, as what it showed was deleted or its officer has left, has this long to do so. */
const CLOSING_MS = 500

/** A question that fails when it is asked again must not go on showing its old answer as if that were true. */
function useFailureShown(error: Error | null): void {
  const [shown, show] = useState<Error>()
  useEffect(() => {
    if (!error || (error instanceof AppError && error.code === 'UNAUTHENTICATED')) return
    const timer = setTimeout(show, CLOSING_MS, error)
    return () => clearTimeout(timer)
  }, [error])
  if (error && error === shown) throw error
}

/** Keeps the first of several equal values, so that React sees no change where there is none. */
function useSame<T>(value: T): T {
  const key = hashKey([value])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the value
  return useMemo(() => value, [key])
}

interface ActionOptions<Result, Sent extends unknown[]> {
  /** What to say after success. */
  done?: string | ((result: Result) => string | undefined)
  /** Runs after success, when the fresh answers are on screen; not when its page has been closed meanwhile. */
  then?: (result: Result) => void
  /** Takes an error that belongs into the form, with what was sent; answers whether it did. */
  failed?: (error: unknown, ...sent: Sent) => boolean
}

/** An action that went well. What follows it has yet to be set off. */
export interface Success<Result> {
  result: Result
  /** Says `done` and runs `then`. */
  finish: () => void
}

/** An action with everything that belongs to a tap: errors are shown, and a second tap does nothing. */
export function useAction<F extends Feature, E extends Named<F, 'write'>>(
  feature: F,
  entry: E,
  { done, then, failed }: ActionOptions<Answer<F, E>, Args<F, E>> = {},
) {
  const { isOpen, forgetChanges, wasDiscarded, beginSaving } = useLayerPlace()

  async function write(args: Args<F, E>): Promise<Answer<F, E>> {
    if (wasDiscarded()) throw new AppError('DISCARDED', 'Isian sudah dibuang, jadi tidak disimpan')
    const isOver = beginSaving()
    try {
      const result = (await line().ask(feature, entry, args)) as Answer<F, E>
      await refreshing
      return result
    } finally {
      isOver()
    }
  }

  /** For a dialog that shows the error itself and stays open: throws it. */
  async function attempt(...args: Args<F, E>): Promise<Success<Answer<F, E>>> {
    hideMessage('error') // of the attempt before
    const result = await write(args)
    function finish() {
      const message = typeof done === 'function' ? done(result) : done
      if (message) showInfoSnackbar(message)
      if (!isOpen()) return // what it opens or replaces would hit whatever the person has gone on to
      forgetChanges()
      startTransition(() => {
        then?.(result) // not its promise: nothing would show until the page that it opens has closed again
      })
    }
    return { result, finish }
  }

  async function run(...args: Args<F, E>): Promise<Answer<F, E> | undefined> {
    try {
      const { result, finish } = await attempt(...args)
      finish()
      return result
    } catch (error) {
      recordError(error, 'page')
      if (!failed?.(error, ...args)) showErrorSnackbar(error)
      return undefined
    }
  }
  // `everyTime` is for a row of chips, where the next tap means something else.
  return Object.assign(useOneAtATime(run), { everyTime: run, attempt })
}
