let clock = () => new Date()

/** The time by which records are written. */
export const appClock = (): Date => clock()

/** Lets sample data be written as of an earlier day; answers the clock that held before. */
export function setAppClock(next: () => Date): () => Date {
  const previous = clock
  clock = next
  return previous
}

/** Instants are kept as UTC text, which sorts by time. */
export const formatUtcTimestamp = (instant: Date): string => instant.toISOString()

export const nowIso = (): string => formatUtcTimestamp(appClock())

const DAY_MS = 86_400_000

/**
 * Whether something was done in the last so many milliseconds. An instant that is missing, can't be read or lies in the
 * future is no such moment: the clock once ran ahead, and what waits for it would rest until that day.
 */
export function wasWithin(ms: number, instant: string | null | undefined): boolean {
  const passed = appClock().getTime() - Date.parse(instant ?? '')
  return passed >= 0 && passed < ms
}

/** For what is done once a day. */
export const isDayOld = (instant: string | null | undefined): boolean => !wasWithin(DAY_MS, instant)
