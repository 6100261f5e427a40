import { useLayoutEffect, useSyncExternalStore } from 'react'
import type { Progress } from '../app/messages'

let running: { id: number; progress: Progress } | undefined
let ownBars = 0
const watchers = new Set<() => void>()

function set(next: typeof running): void {
  running = next
  for (const watcher of watchers) watcher()
}

export const showProgress = (id: number, progress: Progress): void => set({ id, progress })

/** The question has its answer. */
export function endProgress(id: number): void {
  if (running?.id === id) set(undefined)
}

/** A worker that was ended leaves its question without an answer, and the next one can't give it. */
export const forgetProgress = (): void => set(undefined)

const watch = (watcher: () => void) => {
  watchers.add(watcher)
  return () => watchers.delete(watcher)
}

/** How far the long work has come that runs now, unless a page shows that by itself. */
export const useProgress = (): Progress | undefined =>
  useSyncExternalStore(watch, () => (ownBars > 0 ? undefined : running?.progress))

/** For a page that waits with a bar of its own, and may be left meanwhile: the frame's dialog stays away. */
export function useOwnProgress(): Progress | undefined {
  useLayoutEffect(() => {
    ownBars++
    return () => {
      ownBars--
    }
  }, [])
  return useSyncExternalStore(watch, () => running?.progress)
}
