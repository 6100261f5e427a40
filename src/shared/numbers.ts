// Adding 0 turns a negative zero, which tests and texts would show, into 0.

/** Halves go up: 2.5 gives 3, -2.5 gives -2. */
export function roundHalfUp(value: number): number {
  return Math.round(value) + 0
}

/** Halves go away from zero, as money is rounded: 2.5 gives 3, -2.5 gives -3. */
export function roundHalfAwayFromZero(value: number): number {
  return Math.sign(value) * Math.round(Math.abs(value)) + 0
}

/** A quantity in thousandths as units: 2000 gives "2", 1500 gives "1.5". */
export function formatMilliQty(milli: number): string {
  return String(milli / 1000)
}
