import { wrapTextToWidth } from '../../shared/receipt-lines'
import { toPrintableAscii } from '../printable-ascii'

/** Sizes in points. */
export interface PdfPageFormat {
  readonly width: number
  readonly height: number
  readonly fontSize: number
  readonly headingSize: number
  readonly detailSize: number
  readonly titleSize: number
  readonly subtitleSize: number
}

export const a4: PdfPageFormat = {
  width: 595.28,
  height: 841.89,
  fontSize: 10,
  headingSize: 17,
  detailSize: 9,
  titleSize: 13,
  subtitleSize: 9.5,
}

export const a5: PdfPageFormat = {
  width: 419.53,
  height: 595.28,
  fontSize: 9,
  headingSize: 14,
  detailSize: 8,
  titleSize: 11,
  subtitleSize: 8.5,
}

/** What stands at the top of every page. */
export interface PdfHeader {
  readonly heading: string
  readonly headingDetail?: string
  readonly title: string
  readonly subtitle?: string
}

/** Pages being filled from top to bottom. */
export interface PdfLayout {
  readonly format: PdfPageFormat
  readonly header: PdfHeader
  /** The drawing commands of each page; the last one is being filled. */
  readonly pages: string[]
  /** How far down the current page is filled; it falls, as PDF counts from the bottom. */
  y: number
}

export const fonts = { mono: 'F1', monoBold: 'F2', sansBold: 'F3', sans: 'F4' } as const

type PdfFont = (typeof fonts)[keyof typeof fonts]

export const margin = 40
const lowestContent = 64

export const textWidth = ({ width }: PdfPageFormat): number => width - 2 * margin
export const lineHeight = ({ fontSize }: PdfPageFormat): number => fontSize * 1.45
export const characterWidth = ({ fontSize }: PdfPageFormat): number => fontSize * 0.6
export const charactersPerLine = (format: PdfPageFormat): number =>
  Math.floor(textWidth(format) / characterWidth(format))

/** Begins a new page unless there is room for so many points. */
export function ensureRoom(layout: PdfLayout, height: number): void {
  if (layout.y - height < lowestContent) startPdfPage(layout)
}

export function startPdfPage(layout: PdfLayout): void {
  const { format, header } = layout
  layout.pages.push('')
  layout.y = format.height - margin - 16
  drawWrappedText(layout, fonts.sansBold, format.headingSize, header.heading)
  if (header.headingDetail) {
    layout.y -= 13
    drawWrappedText(layout, fonts.sans, format.detailSize, header.headingDetail)
  }
  layout.y -= 8
  drawPdfRule(layout, margin, format.width - margin, layout.y, 1.2)
  layout.y -= 20
  drawPdfText(layout, fonts.sansBold, format.titleSize, margin, layout.y, header.title)
  if (header.subtitle) {
    layout.y -= 15
    drawWrappedText(layout, fonts.sans, format.subtitleSize, header.subtitle)
  }
  layout.y -= lineHeight(format) + 4
}

/** Names and addresses come as long as people write them. Measured as if all letters were capitals. */
function drawWrappedText(layout: PdfLayout, font: PdfFont, size: number, text: string): void {
  const lines = wrapTextToWidth(text, Math.floor(textWidth(layout.format) / (0.7 * size)))
  lines.forEach((line, index) => {
    if (index > 0) layout.y -= 1.2 * size
    drawPdfText(layout, font, size, margin, layout.y, line)
  })
}

export function drawPdfText(
  layout: PdfLayout,
  font: PdfFont,
  size: number,
  x: number,
  y: number,
  text: string,
): void {
  draw(layout, textCommand(font, size, x, y, text))
}

export const textCommand = (font: PdfFont, size: number, x: number, y: number, text: string): string =>
  `BT /${font} ${size.toFixed(1)} Tf ${points(x, y)} Td (${escapePdfString(text)}) Tj ET`

export function drawPdfRule(layout: PdfLayout, fromX: number, toX: number, y: number, width: number): void {
  draw(layout, `${points(width)} w ${points(fromX, y)} m ${points(toX, y)} l S`)
}

export function draw(layout: PdfLayout, command: string): void {
  layout.pages[layout.pages.length - 1] += `${command}\n`
}

export const points = (...values: number[]): string => values.map(value => value.toFixed(2)).join(' ')

function escapePdfString(text: string): string {
  const printable = new TextDecoder().decode(toPrintableAscii(text))
  return printable.replace(/[\\()]/g, '\\$&')
}
