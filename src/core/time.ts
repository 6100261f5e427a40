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

/** For what is done once a day. What never happened, or can't be read, counts as old. */
export const isDayOld = (instant: string | null | undefined): boolean =>
  !(appClock().getTime() - Date.parse(instant ?? '') < DAY_MS)
