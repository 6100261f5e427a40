import { padTwo } from './dates'
import { formatGroupedInt } from './money'

/** One line of a paper that is 32 or 48 letters wide. */
export interface ReceiptLine {
  text: string
  align: 'left' | 'center'
  bold: boolean
  big: boolean
  /** The text is printed as a QR code; a message shows it as it is. */
  qr: boolean
}

/** A document that is ready to leave the phone. */
export interface Paper {
  text: string
  /** Where a printer is set: what to send to it, and what to say afterwards. */
  print?: { bytes: Uint8Array; message: string }
}

/** As the printer counts: one column for each character, also for one that is stored as two. */
const lettersOf = (text: string): string[] => [...text.normalize('NFC')]

const lengthOf = (text: string): number => lettersOf(text).length

export const receiptLine = (text: string, style: Partial<ReceiptLine> = {}): ReceiptLine => ({
  text,
  align: 'left',
  bold: false,
  big: false,
  qr: false,
  ...style,
})

export const receiptTitle = (text: string): ReceiptLine =>
  receiptLine(text, { align: 'center', bold: true, big: true })

export const receiptRule = (width: number): ReceiptLine => receiptLine('-'.repeat(width))

/** The value ends at the right edge. Where both don't fit the label is cut: the value is what counts. */
export function twoColumnRow(label: string, value: string, width: number): ReceiptLine {
  const room = width - lengthOf(value) - 1
  if (room <= 0) return receiptLine(lettersOf(value).slice(-width).join(''))
  const kept = lettersOf(label).slice(0, room)
  return receiptLine(kept.join('') + ' '.repeat(room + 1 - kept.length) + value)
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
    const isFull = lengthOf(joined) > width
    if (isFull) lines.push(line)
    line = isFull ? word : joined
  }
  return [...lines, line]
}

function cutWord(word: string, width: number): string[] {
  const letters = lettersOf(word)
  return Array.from({ length: Math.ceil(letters.length / width) }, (_, i) =>
    letters.slice(i * width, (i + 1) * width).join(''),
  )
}

type Missing = null | undefined

/** What receipts are made of, for a paper of this width. A text that is missing or empty takes no line. */
export function receiptLayout(width: number) {
  const row = (label: string, value: string | number, bold = false): ReceiptLine => ({
    ...twoColumnRow(label, typeof value === 'number' ? formatGroupedInt(value) : value, width),
    bold,
  })
  const wrapped = (text: string | Missing): ReceiptLine[] =>
    text ? wrapTextToWidth(text, width).map(part => receiptLine(part)) : []
  return {
    rule: receiptRule(width),
    row,
    rowUnlessZero: (label: string, amount: number): ReceiptLine[] =>
      amount === 0 ? [] : [row(label, amount)],
    wrapped,
    centered: (text: string | Missing, style?: Partial<ReceiptLine>): ReceiptLine[] =>
      text ? centeredWrappedLines(text, width, style) : [],
    /** A row where both fit, else wrapped: no name or number is cut. */
    pair(label: string, value: string | Missing): ReceiptLine[] {
      if (!value) return []
      const joined = `${label} ${value}`
      return lengthOf(joined) <= width ? [row(label, value)] : wrapped(joined)
    },
  }
}

/** For a screen or a message, where nothing else aligns the lines. */
export const renderLinesToText = (lines: readonly ReceiptLine[], width: number): string =>
  lines
    .map(({ text, align }) =>
      align === 'center' ? ' '.repeat(Math.max(0, (width - lengthOf(text)) >> 1)) + text : text,
    )
    .join('\n')

/** An instant by the phone's clock: "05/03/2025 09:05". */
export function formatReceiptDateTime(timestamp: string): string {
  const at = new Date(timestamp)
  const day = `${padTwo(at.getDate())}/${padTwo(at.getMonth() + 1)}/${at.getFullYear()}`
  return `${day} ${padTwo(at.getHours())}:${padTwo(at.getMinutes())}`
}
