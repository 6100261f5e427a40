import { padTwo } from './dates'

/** One line of a paper that is 32 or 48 letters wide. */
export interface ReceiptLine {
  text: string
  align: 'left' | 'center'
  bold: boolean
  big: boolean
}

export const receiptLine = (text: string, style: Partial<ReceiptLine> = {}): ReceiptLine => ({
  text,
  align: 'left',
  bold: false,
  big: false,
  ...style,
})

export const receiptRule = (width: number): ReceiptLine => receiptLine('-'.repeat(width))

/** The value ends at the right edge. Where both don't fit the label is cut: the value is what counts. */
export function twoColumnRow(label: string, value: string, width: number): ReceiptLine {
  const room = width - value.length - 1
  if (room <= 0) return receiptLine(value.slice(-width))
  return receiptLine(label.slice(0, room).padEnd(room + 1) + value)
}

export const centeredWrappedLines = (
  text: string,
  width: number,
  style: Partial<ReceiptLine> = {},
): ReceiptLine[] => wrapTextToWidth(text, width).map(part => receiptLine(part, { ...style, align: 'center' }))

/** Breaks between words, and within a word only when it is longer than a line. */
export const wrapTextToWidth = (text: string, width: number): string[] =>
  text
    .replaceAll('\r', '')
    .split('\n')
    .flatMap(paragraph => wrapParagraph(paragraph, width))

function wrapParagraph(paragraph: string, width: number): string[] {
  const lines: string[] = []
  let line = ''
  for (const word of paragraph.split(/\s+/).flatMap(word => cutWord(word, width))) {
    const joined = line ? `${line} ${word}` : word
    if (joined.length > width) lines.push(line)
    line = joined.length > width ? word : joined
  }
  return [...lines, line]
}

const cutWord = (word: string, width: number): string[] =>
  Array.from({ length: Math.ceil(word.length / width) }, (_, i) => word.slice(i * width, (i + 1) * width))

/** For a screen or a message, where nothing else aligns the lines. */
export const renderLinesToText = (lines: readonly ReceiptLine[], width: number): string =>
  lines
    .map(({ text, align }) =>
      align === 'center' ? ' '.repeat(Math.max(0, (width - text.length) >> 1)) + text : text,
    )
    .join('\n')

/** An instant by the phone's clock: "05/03/2025 09:05". */
export function formatReceiptDateTime(timestamp: string): string {
  const at = new Date(timestamp)
  const day = `${padTwo(at.getDate())}/${padTwo(at.getMonth() + 1)}/${at.getFullYear()}`
  return `${day} ${padTwo(at.getHours())}:${padTwo(at.getMinutes())}`
}
