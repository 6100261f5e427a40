/*
 * Checks what was typed about a box and answers it in the form in which it is stored. Nothing is
 * read or written here: a value that breaks a rule ends in an error with a text for the officer.
 */
import { newInvalidError } from '../../../shared/errors'
import { denominations } from '../../../shared/labels/cashbook'
import { formatRupiah } from '../../../shared/money'
import { isWholeBetween } from '../../../shared/numbers'
import { collapseSpaces, personNameKey } from '../../../shared/text'

/** A box is counted by two. */
export interface CountingPair {
  counter: string
  witness: string
}

export interface CountedMoney {
  /** How many notes or coins, by their value. */
  sheets: Readonly<Record<number, number>>
  /** Where nobody counted them apart. */
  typedTotal?: number
}

/**
 * For each denomination, not for the box as a whole.
 */
const MOST_SHEETS = 100_000

/** What a box held, with the highest denomination first. */
export function checkBoxCount({ sheets, typedTotal }: CountedMoney) {
  // Object keys are text, hence the Number. Lines are checked before those with a count of zero
  // are dropped, so an unknown denomination is refused even with no sheets.
  const denoms = Object.entries(sheets)
    .map(([value, count]) => checkedLine(Number(value), count))
    .filter(({ count }) => count > 0)
    .sort((a, b) => b.denom - a.denom)
  const sheetSum = denoms.reduce((sum, { denom, count }) => sum + denom * count, 0)
  const amount = typedTotal ?? sheetSum
  // Sheets and a typed total may come together if they agree. Without sheets the typed total
  // stands alone, and denoms is empty.
  if (sheetSum > 0 && amount !== sheetSum)
    throw newInvalidError(`Jumlah pecahan ${formatRupiah(sheetSum)} tidak sama dengan jumlah yang diketik`)
  if (amount < 1) throw newInvalidError('Isi jumlah uang atau hitung per pecahan')
  return { amountIdr: amount, denoms }
}

function checkedLine(denom: number, count: number) {
  if (!denominations.includes(denom)) throw newInvalidError('Pecahan tidak dikenal')
  if (!isWholeBetween(count, 0, MOST_SHEETS)) throw newInvalidError('Jumlah lembar tidak masuk akal')
  return { denom, count }
}

/** The two names as they are stored. */
export function checkCountingPair(typed: CountingPair) {
  const counter = collapseSpaces(typed.counter)
  const witness = collapseSpaces(typed.witness)
  if (counter.length < 2) throw newInvalidError('Tulis nama penghitung')
  if (witness.length < 2 || personNameKey(witness) === '') throw newInvalidError('Tulis nama saksi')
  // The empty key catches a counter who is a title alone, such as "Bapak"; the other one catches
  // the same person twice, such as "Pak Budi" and "budi".
  if (['', personNameKey(witness)].includes(personNameKey(counter)))
    throw newInvalidError('Penghitung dan saksi harus dua orang yang berbeda')
  return { counterName: counter, witnessName: witness }
}
