import { useSyncExternalStore } from 'react'
import type { Progress } from '../app/messages'

let running: { id: number; progress: Progress } | undefined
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

const watch = (watcher: () => void) => {
  watchers.add(watcher)
  return () => watchers.delete(watcher)
}

/** How far the long work has come that runs now. */
export const useProgress = (): Progress | undefined => useSyncExternalStore(watch, () => running?.progress)
