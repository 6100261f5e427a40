/*
 * Checks how a name loses its prefix, what stands in for an empty rest, and how taken codes are
 * numbered.
 */
import { expect, test } from 'vitest'
import { uniqueFeeCodeFromName } from './fee-codes'

// The last name is cut to 20 characters; its number then replaces the twentieth, so the code grows
// no longer.
test.each([
  ['Vivov HUT RI', [], 'hutri'],
  [' vivov  Khusus Lomba 17-an', [], 'lomba17an'],
  ['Vivovku', [], 'vivovku'],
  ['Vivov', [], 'khusus'],
  ['Vivov HUT RI', ['HUTRI', 'hutri2'], 'hutri3'],
  ['Perbaikan pos ronda timur', ['perbaikanposrondatim'], 'perbaikanposrondati2'],
])('"%s" beside %j has the code %s', (name, taken, code) =>
  expect(uniqueFeeCodeFromName(name, taken)).toBe(code),
)
