// Adding 0 turns a negative zero, which tests and texts would show, into 0.

/** Halves go up: 2.5 gives 3, -2.5 gives -2. */
export function roundHalfUp(value: number): number {
  return Math.round(value) + 0
}

/** Halves go away from zero, as money is rounded: 2.5 gives 3, -2.5 gives -3. */
export function roundHalfAwayFromZero(value: number): number {
  return Math.sign(value) * Math.round(Math.abs(value)) + 0
}

export function totalOf(amounts: Iterable<number>): number {
  let total = 0
  for (const amount of amounts) total += amount
  return total
}

/** "3, 4, 6–41", of numbers in their order. */
export function numberRanges(numbers: readonly number[]): string {
  const isWithin = (number: number, place: number) =>
    numbers[place - 1] === number - 1 && numbers[place + 1] === number + 1
  return numbers
    .map((number, place) => (isWithin(number, place) ? '–' : `${number}`))
    .join(', ')
    .replace(/(, –)+, /g, '–')
}

/** A whole number from `least` to `most`. */
export const isWholeBetween = (
  value: unknown,
  least: number,
  most = Number.MAX_SAFE_INTEGER,
): value is number => Number.isInteger(value) && (value as number) >= least && (value as number) <= most

/** For stored values: one that can't be right gives way to the fallback. */
export const wholeOr = (value: unknown, least: number, most: number, fallback: number): number =>
  isWholeBetween(value, least, most) ? value : fallback

/** A share of an amount in hundredths of a percent. */
export function basisPointsOf(amount: number, basisPoints: number): number {
  return roundHalfAwayFromZero((amount * basisPoints) / 10_000)
}

/** A quantity in thousandths as units: 2000 gives "2", 1500 gives "1.5". */
export function formatMilliQty(milli: number): string {
  return String(milli / 1000)
}

/**
 * `amount × part / whole`, halves away from zero. The product of an amount and a quantity in thousandths can
 * pass what a number holds exactly.
 */
export function proportion(amount: number, part: number, whole: number): number {
  const product = BigInt(amount) * BigInt(part)
  const twice = 2n * BigInt(whole)
  const size = product < 0n ? -product : product
  const share = Number((2n * size + BigInt(whole)) / twice)
  return product < 0n ? 0 - share : share
}
