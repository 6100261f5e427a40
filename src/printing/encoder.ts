/*
 * Turns receipt lines into one run of ESC/POS bytes: a reset, then for every line its style, its
 * content and a line feed, and at the end a feed past the tear edge. The content of a QR line is
 * either a bitmap drawn here or commands that leave the drawing to the printer.
 */
import { encode as encodeQr } from 'uqr'
import { toPrintableAscii } from '../documents/printable-ascii'
import type { ReceiptLine } from '../shared/receipt-lines'
import type { PrinterSettings } from './printer-settings'

const ESC = 0x1b
const GS = 0x1d
const NEW_LINE = 0x0a
const RESET = [ESC, 0x40]
const FEED_TO_TEAR = [ESC, 0x64, 4]

const DOTS_PER_MODULE = 6

/** The ESC/POS commands that print the lines. */
export function encodeForPrinter(
  lines: readonly ReceiptLine[],
  columns: number,
  qrMode: PrinterSettings['qrMode'],
): Uint8Array<ArrayBuffer> {
  const qr = qrMode === 'NATIVE' ? nativeQr : pictureQr
  const body = lines.flatMap(line => {
    const letters = toPrintableAscii(line.text)
    return [...style(line, letters.length * 2 <= columns), ...(line.qr ? qr(line.text) : letters), NEW_LINE]
  })
  return Uint8Array.from([...RESET, ...body, ...FEED_TO_TEAR])
}

/** Big letters that wouldn't fit twice as wide are only twice as high. */
function style({ align, bold, big }: ReceiptLine, fitsWide: boolean): number[] {
  // "KUITANSI" needs 16 columns at double width: 0x11 on 32 columns, 0x01 on 15.
  const size = big ? (fitsWide ? 0x11 : 0x01) : 0x00
  return [ESC, 0x61, align === 'center' ? 1 : 0, ESC, 0x45, bold ? 1 : 0, GS, 0x21, size]
}

function pictureQr(text: string): number[] {
  const { data, size } = encodeQr(text, { ecc: 'M', border: 4 })
  const dots = size * DOTS_PER_MODULE
  // Rows are whole bytes: 33 modules make 198 dots, so 25 bytes.
  const bytesPerRow = Math.ceil(dots / 8)
  const picture = new Uint8Array(bytesPerRow * dots)
  // The leftmost dot is the highest bit: x = 10 sets 0x20 in byte 1.
  for (let y = 0; y < dots; y++)
    for (let x = 0; x < dots; x++)
      if (data[Math.floor(y / DOTS_PER_MODULE)][Math.floor(x / DOTS_PER_MODULE)])
        picture[y * bytesPerRow + (x >> 3)] |= 0x80 >> (x % 8)
  return [GS, 0x76, 0x30, 0x00, ...twoBytes(bytesPerRow), ...twoBytes(dots), ...picture]
}

function nativeQr(text: string): number[] {
  // The length counts the 0x31 as well, hence one more than the body.
  const command = (...body: number[]) => [GS, 0x28, 0x6b, ...twoBytes(body.length + 1), 0x31, ...body]
  const model2 = command(0x41, 0x32, 0x00)
  const moduleSize = command(0x43, DOTS_PER_MODULE)
  const levelM = command(0x45, 0x31)
  const store = command(0x50, 0x30, ...new TextEncoder().encode(text))
  const print = command(0x51, 0x30)
  return [...model2, ...moduleSize, ...levelM, ...store, ...print]
}

/**
 * Low byte first: 300 becomes 44, 1. Two bytes hold at most 65535.
 */
const twoBytes = (value: number): number[] => [value % 256, value >> 8]
