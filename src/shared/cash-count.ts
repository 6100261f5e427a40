import { newInvalidError } from './errors'
import { formatRupiah } from './money'

/** What was counted, in rupiah by the id of the account. An account that is missing wasn't counted. */
export type CountedBalances = Readonly<Record<string, number>>

/** What was typed over a saved count; `null` where an amount of it was cleared. */
export type TypedBalances = Readonly<Record<string, number | null>>

/** Only what was typed takes the place of what is saved by then: another phone may have counted the rest meanwhile. */
export const typedOver = (saved: CountedBalances, typed: TypedBalances): CountedBalances =>
  Object.fromEntries(
    Object.entries({ ...saved, ...typed }).flatMap(([id, amount]) => (amount === null ? [] : [[id, amount]])),
  )

/** Why a count differs from the books, as whoever counted says. */
export type DifferenceCause = 'ELSEWHERE' | 'WITH_COLLECTORS' | 'RECORDED' | 'LAST_DAY' | 'REAL'

/** By how much earlier counts have lowered the books, and no later one has put that right. */
export interface MissedCash {
  inBox: number
  /** That, with what was missing as collectors handed over. */
  inAll: number
}

/** What the books know of the cash in one place. */
export interface BookedCash {
  /** What should lie there. */
  sum: number
  /** What else a count may come to, and be right. */
  others?: readonly number[]
  /** What the collectors carry. Some of it may lie there already, though nobody has noted that. */
  carried?: number
  /** They note what they take on phones of their own, so they may have brought more than these books know. */
  collectorsHavePhones?: boolean
  /** Where missing cash may be that isn't lost, and a word to whoever has only a part of it there. */
  elsewhere?: { label: string; note: string }
  /** Something was recorded since the count that may explain it. */
  recordedSince?: boolean
  /**
   * What lay there on the last day of the period that is closed, unless that is the same; and the gaps of that evening that
   * the books have explained since.
   */
  lastDay?: BookedCash & { day: string; explained: readonly number[] }
  /** Nobody has told what the group held before it used the program, so too much may be just that. */
  openingMissing?: { canSet: boolean; missed: MissedCash }
  /** Whoever counts can lower the opening balance, which may hold money that was recorded since. */
  canLowerOpening?: boolean
  /** Another phone may hold records that these books lack. */
  unheardPhone?: boolean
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
  /** What to do about the gap before it is booked. */
  advice?: string
  /** What may explain the gap. */
  options: readonly CauseOption[]
  cause?: DifferenceCause
  /** What is to be booked; unknown until whoever counted has chosen one of several causes. */
  difference?: number
  /** Why what is too much isn't booked. */
  notBooked?: string
}

/**
 * How every count of cash is read. The books can't know who carries what: a count that equals a sum of theirs is right,
 * and any other has a cause that is asked for. Services decide by it, and screens show it.
 */
export function readCount(booked: BookedCash, counted: number, chosen?: DifferenceCause): CountReading {
  const sum = sumBeside(booked, counted)
  const gap = counted - sum
  if (gap === 0) return { sum, gap, options: [], difference: 0 }
  const options = listCauses(booked, counted, gap)
  const answer =
    options.length === 1
      ? options[0]
      : (options.find(({ cause }) => cause === chosen) ??
        options.find(({ cause }) => cause === 'LAST_DAY' && isRight(booked.lastDay!, counted)))
  const unbooked = unbookedSurplus(booked, answer?.difference)
  return {
    sum,
    gap,
    advice: adviceFor(booked, gap),
    options,
    cause: answer?.cause,
    difference: answer && answer.difference - unbooked,
    notBooked: unbooked > 0 ? whyNotBooked(booked, unbooked) : undefined,
  }
}

/**
 * Too much may be what the group held before, but for what an earlier count has missed. What a collector lacked is hardly
 * ever found again: only where that explains all.
 */
function unbookedSurplus({ openingMissing }: BookedCash, difference = 0): number {
  if (!openingMissing || difference <= openingMissing.missed.inAll) return 0
  return Math.max(0, difference - openingMissing.missed.inBox)
}

const sumsOf = ({ sum, others = [] }: BookedCash): number[] => [sum, ...others]

/** What a place holds at most, by the books. */
export const largestSum = (booked: BookedCash): number => Math.max(...sumsOf(booked))

const isRight = (booked: BookedCash, counted: number): boolean =>
  sumsOf(booked).some(sum => counted === sum || counted === sum + (booked.carried ?? 0))

/** A count goes by the next larger sum, and more than all of them by the largest. */
function sumBeside(booked: BookedCash, counted: number): number {
  if (isRight(booked, counted)) return counted
  const larger = sumsOf(booked).filter(sum => sum > counted)
  if (larger.length > 0) return Math.min(...larger)
  // What the group held before is whatever lies there beside the books.
  return booked.openingMissing ? booked.sum : largestSum(booked)
}

function listCauses(booked: BookedCash, counted: number, gap: number): CauseOption[] {
  const { carried = 0, collectorsHavePhones, elsewhere, recordedSince, lastDay } = booked
  const causes: CauseOption[] = []
  if (elsewhere && gap < 0) causes.push({ cause: 'ELSEWHERE', ...elsewhere, difference: 0 })
  if ((carried > 0 || collectorsHavePhones) && counted > booked.sum)
    causes.push({
      cause: 'WITH_COLLECTORS',
      label: 'Uang penagih ikut dihitung',
      difference: beyondCollectors(booked, counted),
    })
  if (recordedSince) causes.push({ cause: 'RECORDED', ...putRight, difference: 0 })
  if (lastDay) {
    const then = counted - sumBeside(lastDay, counted)
    const left = then > 0 ? beyondCollectors(lastDay, counted) : then
    // Beside the answer that the books were put right, this one says that they weren't.
    const difference = !recordedSince && lastDay.explained.includes(then) ? 0 : left
    const stays = recordedSince && difference !== 0 ? `, tetap ${gapWord(difference)}` : ''
    causes.push({ cause: 'LAST_DAY', label: `Dihitung ${lastDay.day}${stays}`, difference })
  }
  return [...causes, { cause: 'REAL', label: `Memang ${gapWord(gap)}`, difference: gap }]
}

/** What is less than all of the collectors' cash may still be with them: the count after they handed it over finds it. */
const beyondCollectors = (booked: BookedCash, counted: number): number =>
  booked.collectorsHavePhones ? 0 : Math.max(0, counted - largestSum(booked) - (booked.carried ?? 0))

const putRight = {
  label: 'Sudah dibetulkan di buku kas',
  note: 'Bila baru sebagian yang dibetulkan, hitung lagi uangnya dan tulis hasilnya.',
}

/** What is recorded after it was booked as a difference counts twice. */
const adviceFor = ({ canLowerOpening, unheardPhone }: BookedCash, gap: number): string =>
  [
    'Ada yang belum dicatat, atau tercatat dua kali? Betulkan dulu, lalu hitung lagi.',
    ...(canLowerOpening && gap < 0
      ? ['Pembayaran yang uangnya sudah ada di "Saldo awal"? Kurangi "Saldo awal" di tab Kas.']
      : []),
    ...(unheardPhone ? ['Dicatat di HP lain? Sinkronkan HP itu dulu.'] : []),
  ].join(' ')

function whyNotBooked({ openingMissing }: BookedCash, tooMuch: number): string {
  const fill = openingMissing?.canSet ? 'isi' : 'minta pemilik atau admin mengisi'
  return `Tidak dibukukan. Kalau uang ini sudah ada sebelum memakai aplikasi, ${fill} ${formatRupiah(tooMuch)} di "Saldo awal" di tab Kas.`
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
