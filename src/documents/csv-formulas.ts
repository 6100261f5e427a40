/*
 * A spreadsheet program runs a cell of a CSV file that begins like a formula, whoever typed it: a resident's name may
 * be "=HYPERLINK(…)". An apostrophe before it makes it a text, and our own reader takes that away again.
 */

/** Numbers stay as they are, telephone numbers too: other programs want them so. */
const formula = /^(?:[=@]|[+-](?![\d.,]*$))/

/** What was marked, or would pass for it. */
const marked = /^'+[=@+-]/

export const markFormula = (text: string): string =>
  formula.test(text) || marked.test(text) ? `'${text}` : text

export const unmarkFormula = (text: string): string => (marked.test(text) ? text.slice(1) : text)
