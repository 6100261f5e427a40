import { wrapTextToWidth } from '../../shared/receipt-lines'
import { drawChart, type PdfBarChart } from './pdf-chart'
import { buildPdfFile } from './pdf-file'
import {
  a4,
  a5,
  charactersPerLine,
  characterWidth,
  drawPdfRule,
  drawPdfText,
  ensureRoom,
  fonts,
  lineHeight,
  margin,
  type PdfHeader,
  type PdfLayout,
  type PdfPageFormat,
  startPdfPage,
  textCommand,
  textWidth,
} from './pdf-page'

/** A line of text, or a thin rule, or a gap. */
export interface PdfLine {
  readonly rule?: boolean
  readonly spacer?: boolean
  readonly leftText?: string
  /** Ends at the right margin: amounts, as a rule. */
  readonly rightText?: string
  readonly bold?: boolean
  /** In characters. */
  readonly indent?: number
  /** Takes as many lines as it needs, where others are cut. The right text stands beside the first. */
  readonly wraps?: boolean
}

export interface TextPdf extends PdfHeader {
  readonly lines: readonly PdfLine[]
  readonly chart?: PdfBarChart
  /** Who signs at the end, each in a box of their own. */
  readonly signers?: readonly string[]
  readonly footer?: string
  /** On half the paper, for receipts. */
  readonly compact?: boolean
}

const signatureHeight = 90
const linesAboveSignatures = 3

export function buildTextPdf(document: TextPdf): Uint8Array<ArrayBuffer> {
  const { lines, chart, signers = [], footer, compact } = document
  const layout: PdfLayout = { format: compact ? a5 : a4, header: document, pages: [], y: 0 }
  const hasChart = chart !== undefined && chart.bars.length > 0
  const roomToSign = signers.length > 0 ? signatureHeight : 0
  startPdfPage(layout)
  drawLines(layout, lines, hasChart ? 0 : roomToSign)
  if (hasChart) drawChart(layout, chart, roomToSign)
  if (signers.length > 0) drawSignatureBoxes(layout, signers)
  return buildPdfFile(footer ? withFooter(layout.pages, footer) : layout.pages, layout.format)
}

/** The last few stay with what comes `below` them: nobody signs a page on which nothing else stands. */
function drawLines(layout: PdfLayout, lines: readonly PdfLine[], below: number): void {
  const height = lineHeight(layout.format)
  const items = lines.map(line => wrapLine(layout, line))
  let left = items.flat().length
  for (const parts of items) {
    // An item stays on one page with its amount; a long text may go on overleaf.
    if (parts[0].rightText) ensureRoom(layout, parts.length * height)
    for (const part of parts) {
      if (below > 0 && left === linesAboveSignatures) ensureRoom(layout, left * height + below)
      drawLine(layout, part)
      left--
    }
  }
}

function wrapLine({ format }: PdfLayout, line: PdfLine): PdfLine[] {
  const { wraps, leftText = '' } = line
  const room = roomForLeftText(format, line)
  if (!wraps || (characterCount(leftText) <= room && !leftText.includes('\n'))) return [line]
  return wrapTextToWidth(leftText, room).map((leftText, index) => ({
    ...line,
    leftText,
    rightText: index === 0 ? line.rightText : undefined,
  }))
}

const roomForLeftText = (format: PdfPageFormat, { rightText, indent = 0 }: PdfLine): number =>
  charactersPerLine(format) - indent - (rightText ? characterCount(rightText) + 2 : 0)

function drawLine(layout: PdfLayout, line: PdfLine): void {
  const { format } = layout
  const height = lineHeight(format)
  ensureRoom(layout, height)
  if (line.rule) {
    drawPdfRule(layout, margin, format.width - margin, layout.y + 0.35 * format.fontSize, 0.4)
  }
  if (line.rule || line.spacer) {
    layout.y -= 0.6 * height
    return
  }
  drawLineText(layout, line)
  layout.y -= height
}

function drawLineText(layout: PdfLayout, line: PdfLine): void {
  const { leftText = '', rightText = '', bold, indent = 0 } = line
  const { format, y } = layout
  const font = bold ? fonts.monoBold : fonts.mono
  const rightLength = characterCount(rightText)
  const room = roomForLeftText(format, line)
  const left = margin + indent * characterWidth(format)
  drawPdfText(layout, font, format.fontSize, left, y, shorten(leftText, room))
  if (rightLength > 0) {
    const x = format.width - margin - rightLength * characterWidth(format)
    drawPdfText(layout, font, format.fontSize, x, y, rightText)
  }
}

/** Each code point is drawn as one character. */
const characterCount = (text: string): number => Array.from(text).length

function shorten(text: string, room: number): string {
  if (characterCount(text) <= room) return text
  return room < 4
    ? ''
    : `${Array.from(text)
        .slice(0, room - 1)
        .join('')}.`
}

function drawSignatureBoxes(layout: PdfLayout, signers: readonly string[]): void {
  const { fontSize } = layout.format
  ensureRoom(layout, signatureHeight)
  layout.y -= 10
  const slot = textWidth(layout.format) / signers.length
  signers.forEach((signer, index) => {
    const start = margin + index * slot
    const x = start + 6
    drawPdfText(layout, fonts.sans, fontSize, x, layout.y, signer)
    drawPdfRule(layout, x, start + slot - 18, layout.y - 58, 0.6)
    drawPdfText(layout, fonts.sans, fontSize - 1.5, x, layout.y - 70, 'Nama dan tanda tangan')
  })
}

function withFooter(pages: readonly string[], footer: string): string[] {
  return pages.map((content, index) => {
    const pageNumber = pages.length > 1 ? `  ·  Halaman ${index + 1} dari ${pages.length}` : ''
    return `${content}${textCommand(fonts.sans, 7.5, margin, 30, footer + pageNumber)}\n`
  })
}
