import { newInvalidError } from './errors'
import { formatRupiah } from './money'

/** What was counted, in rupiah by the id of the account. An account that is missing wasn't counted. */
export type CountedBalances = Readonly<Record<string, number>>

/** Why a count differs from the books, as whoever counted says. */
export type DifferenceCause = 'ELSEWHERE' | 'WITH_COLLECTORS' | 'RECORDED' | 'LAST_DAY' | 'REAL'

/** What the books know of the cash in one place. */
export interface BookedCash {
  /** What should lie there. A count goes by the next larger sum, and more than all of them by the largest. */
  sums: readonly number[]
  /** The same with what the collectors carry, which may lie beside it when it is counted. */
  withCollectors?: number
  /** Where missing cash may be that isn't lost, and a word to whoever has only a part of it there. */
  elsewhere?: { label: string; note: string }
  /** Something was recorded since the count that may explain it. */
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
  /** What may explain the gap. */
  options: readonly CauseOption[]
  cause?: DifferenceCause
  /** What is to be booked; unknown until whoever counted has chosen one of several causes. */
  difference?: number
}

/**
 * How every count of cash is read. The books can't know who carries what: a count that equals a sum of theirs is right,
 * and any other has a cause that is asked for. Services decide by it, and screens show it.
 */
export function readCount(booked: BookedCash, counted: number, chosen?: DifferenceCause): CountReading {
  const { sums, withCollectors, elsewhere, recordedSince, lastDay } = booked
  const larger = sums.filter(sum => sum >= counted)
  const nearest = larger.length > 0 ? Math.min(...larger) : Math.max(...sums)
  const sum = counted === withCollectors ? counted : nearest
  const gap = counted - sum
  if (gap === 0) return { sum, gap, options: [], difference: 0 }

  const options: CauseOption[] = [{ cause: 'REAL', label: `Memang ${gapWord(gap)}`, difference: gap }]
  if (lastDay) {
    const { gap: difference } = readCount(lastDay, counted)
    options.unshift({ cause: 'LAST_DAY', label: `Dihitung ${lastDay.day}`, difference })
  }
  if (recordedSince) options.unshift({ cause: 'RECORDED', ...putRight, difference: 0 })
  if (withCollectors !== undefined && withCollectors > sum && gap > 0)
    options.unshift({
      cause: 'WITH_COLLECTORS',
      label: 'Uang penagih ikut dihitung',
      difference: counted - withCollectors,
    })
  if (elsewhere && gap < 0) options.unshift({ cause: 'ELSEWHERE', ...elsewhere, difference: 0 })
  const answer =
    options.length === 1
      ? options[0]
      : (options.find(({ cause }) => cause === chosen) ??
        options.find(({ cause, difference }) => cause === 'LAST_DAY' && difference === 0))
  return { sum, gap, options, cause: answer?.cause, difference: answer?.difference }
}

const putRight = {
  label: 'Sudah dibetulkan di buku kas',
  note: 'Bila baru sebagian yang dibetulkan, hitung lagi uangnya dan tulis hasilnya.',
}

/** For services, which save no count without its cause. `place` is what was counted. */
export function requireDifference({ difference }: CountReading, place: string): number {
  if (difference === undefined) throw newInvalidError(`Pilih dulu sebab selisih ${place}`)
  return difference
}

/** An account whose period is closed. */
export interface AccountToCount {
  id: string
  name: string
  booked: BookedCash
  /** An amount that was counted earlier, with what the books know of that time. */
  saved?: { amount: number; at: string; booked: BookedCash; cause?: DifferenceCause }
}

/**
 * `at` tells when it was counted, if that was earlier. A count can come to the same amount as the one that it replaces,
 * which is named by its time.
 */
export function readAccount(
  { booked, saved }: AccountToCount,
  counted: number,
  chosen?: DifferenceCause,
  replaced?: string,
): CountReading & { at?: string } {
  if (counted !== saved?.amount || replaced === saved.at) return readCount(booked, counted, chosen)
  return { ...readCount(saved.booked, counted, chosen ?? saved.cause), at: saved.at }
}

const gapWord = (gap: number) => (gap < 0 ? 'kurang' : 'lebih')

/** "kurang Rp5.000" */
export const differenceWords = (diff: number): string => `${gapWord(diff)} ${formatRupiah(Math.abs(diff))}`
