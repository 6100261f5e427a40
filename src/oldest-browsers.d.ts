// Of ES2023 the oldest browsers know only these. For `toSorted` and `toReversed` write `[...list].sort()`.
interface ReadonlyArray<T> {
  findLast(matches: (value: T, index: number) => unknown): T | undefined
  findLastIndex(matches: (value: T, index: number) => unknown): number
}

interface Array<T> extends Pick<ReadonlyArray<T>, 'findLast' | 'findLastIndex'> {}
