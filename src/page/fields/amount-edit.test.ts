/*
 * Checks how an amount is regrouped after an edit, with dots between thousands and a comma before
 * the cents, and where the caret lands. Each case gives the text before the edit and the raw text
 * after it, and compares the result as one marked string.
 */
import { expect, test } from 'vitest'
import { regroupAmount } from './amount-edit'

/** The caret is written "|" in these texts. */
function edit(before: string, after: string, forward?: boolean): string {
  // Putting the mark back into the result lets one comparison cover both text and caret: "12.345"
  // with caret 2 becomes "12|.345".
  const { text, caret } = regroupAmount(before, read(after), forward)
  return `${text.slice(0, caret)}|${text.slice(caret)}`
}

/**
 * Needs exactly one mark: without it the caret would be -1, and a second one would stay in the
 * text.
 */
function read(marked: string) {
  return { text: marked.replace('|', ''), caret: marked.indexOf('|') }
}

// The caret keeps its place among the digits, not among the characters: in "1.29|34.567" three
// digits stand before it, and so they do in "12.9|34.567".
test.each([
  ['typing at the end', '1.234', '1.2345|', '12.345|'],
  ['typing in the middle', '1.234.567', '1.29|34.567', '12.9|34.567'],
  ['typing in front adds a dot behind the caret', '234', '1|234', '1|.234'],
  ['erasing in the middle', '12.345', '1|.345', '1|.345'],
  ['erasing the last digit', '5', '|', '|'],
  ['the thirteenth digit is not taken', '123.456.789.012', '123.456.789.0123|', '123.456.789.012|'],
  ['zeros in front are dropped', '1.234', '0|1.234', '|1.234'],
  ['a lone zero stays', '', '0|', '0|'],
  ['a digit after a lone zero replaces it', '0', '05|', '5|'],
  ['a second zero changes nothing', '0', '00|', '0|'],
  ['a comma waits for the cents', '85.000', '85.000,|', '85.000,|'],
  ['cents', '85.000,0', '85.000,00|', '85.000,00|'],
  ['cents alone are nothing', '8,50', '|,50', '|'],
  ['a second comma', '85.000,0', '85.000,0,|', '85.000,0|'],
  ['typing before the cents', '85.000,00', '85.0007|,00', '850.007|,00'],
  ['three digits behind a comma are thousands', '1,50', '1,500|', '1.500|'],
  ['written on with commas', '1.250,00', '1.250,000|', '1.250.000|'],
  ['pasted with currency and cents', '', 'Rp 1.250.000,00|', '1.250.000,00|'],
  ['pasted with the dash for no cents', '', 'Rp85.000,-|', '85.000,|'],
  ['pasted with cents as banks write them', '', '1,250,000.00|', '1.250.000|'],
  ['pasted with cents as spreadsheets write them', '', '1250000.00|', '1.250.000|'],
  ['pasted with commas between thousands', '', '1,250,000|', '1.250.000|'],
])('%s', (_, before, after, shown) => {
  expect(edit(before, after)).toBe(shown)
})

// The digits are the same after a dot is erased, so plain regrouping would put it back and the key
// would seem dead.
test('erasing a dot erases the digit beside it', () => {
  // Backwards the 4 before the caret goes, leaving 123567. Forwards, in the next line, the 5
  // behind it goes, leaving 123467.
  expect(edit('1.234.567', '1.234|567')).toBe('123|.567')
  expect(edit('1.234.567', '1.234|567', true)).toBe('123.4|67')
})
