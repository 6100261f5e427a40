import { newInvalidError } from './errors'
import { formatRupiah } from './money'

/** What was counted, in rupiah by the id of the account. An account that is missing wasn't counted. */
export type CountedBalances = Readonly<Record<string, number>>

/** Why a count differs from the books, as whoever counted says. */
export type DifferenceCause = 'ELSEWHERE' | 'RECORDED' | 'LAST_DAY' | 'REAL'

/** What the books know of the cash in one place. */
export interface BookedCash {
  /** What should lie there. A count goes by the next larger one, and more than all of them by the largest. */
  sums: readonly number[]
  /** Other sums that a count may come to. */
  alsoRight: readonly number[]
  /** Where missing cash may be that isn't lost, and a word to whoever finds only a part of it there. */
  elsewhere?: { label: string; note: string }
  /** Whether the difference may have been recorded since the count. */
  recordedSince?: boolean
  /** What lay there on the last day of the period that is closed, unless that is the same. */
  lastDay?: BookedCash & { day: string }
}

export interface CauseOption {
  cause: DifferenceCause
  label: string
  note?: string
  /** What is left to be booked. */
  difference: number
}

export interface CountReading {
  /** What the books name for it. */
  sum: number
  /** What was counted beside that: below 0 where cash is missing. */
  gap: number
  /** What may explain the gap. Only whoever counts knows, so where there are several, one is to be chosen. */
  options: readonly CauseOption[]
  /** None until it is chosen. */
  answer?: CauseOption
}

/**
 * How every count of cash is read. The books can't know who carries what: a count that equals a sum of theirs is right,
 * and any other has a cause that they ask for. Services decide by it, and screens show it.
 */
export function readCount(
  { sums, alsoRight, elsewhere, recordedSince, lastDay }: BookedCash,
  counted: number,
  chosen?: DifferenceCause,
): CountReading {
  const larger = sums.filter(sum => sum >= counted)
  const sum = alsoRight.includes(counted)
    ? counted
    : larger.length > 0
      ? Math.min(...larger)
      : Math.max(...sums)
  const gap = counted - sum
  if (gap === 0) return { sum, gap, options: [] }
  const options: CauseOption[] = []
  if (elsewhere && gap < 0) options.push({ cause: 'ELSEWHERE', ...elsewhere, difference: 0 })
  if (recordedSince) options.push({ cause: 'RECORDED', label: 'Sudah dicatat', difference: 0 })
  if (lastDay)
    options.push({
      cause: 'LAST_DAY',
      label: `Dihitung ${lastDay.day}`,
      difference: readCount(lastDay, counted).gap,
    })
  options.push({ cause: 'REAL', label: gap < 0 ? 'Memang kurang' : 'Memang lebih', difference: gap })
  const answer =
    options.length === 1
      ? options[0]
      : (options.find(({ cause }) => cause === chosen) ??
        options.find(({ cause, difference }) => cause === 'LAST_DAY' && difference === 0))
  return { sum, gap, options, answer }
}

/** An account whose period is closed. */
export interface AccountToCount {
  id: string
  name: string
  booked: BookedCash
  /** An amount that was counted earlier, with what the books know of its time. */
  saved?: { amount: number; at: string; day: string; booked: BookedCash; cause?: DifferenceCause }
}

/** `at` and `day` tell when it was counted, if that was earlier. */
export function readAccount(
  { booked, saved }: AccountToCount,
  counted: number,
  chosen?: DifferenceCause,
): CountReading & { at?: string; day?: string } {
  if (counted !== saved?.amount) return readCount(booked, counted, chosen)
  return { ...readCount(saved.booked, counted, chosen ?? saved.cause), at: saved.at, day: saved.day }
}

/** What a count leaves to be booked; none while its cause is still to be chosen. */
export const differenceOf = ({ gap, answer }: CountReading): number | undefined =>
  gap === 0 ? 0 : answer?.difference

/** For services, which save no count without its cause. `place` is what was counted. */
export function requireDifference(reading: CountReading, place: string): number {
  const difference = differenceOf(reading)
  if (difference === undefined) throw newInvalidError(`Pilih dulu sebab selisih ${place}`)
  return difference
}

/** "kurang Rp5.000" */
export const differenceWords = (diff: number): string =>
  `${diff < 0 ? 'kurang' : 'lebih'} ${formatRupiah(Math.abs(diff))}`
