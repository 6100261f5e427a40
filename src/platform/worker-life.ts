/** A worker that the system ends says nothing; but its lock becomes free. The lock has the worker's name. */
export function showThatWorkerLives(): void {
  // Asked for while the file still runs its top level, the lock has Chromium parse the whole program a second time.
  queueMicrotask(() => navigator.locks?.request(self.name, () => new Promise(() => {})))
}

/** Call it once the worker has spoken. */
export async function whenWorkerEnds(name: string): Promise<void> {
  if (!navigator.locks) return new Promise(() => {})
  await navigator.locks.request(name, () => {})
}
