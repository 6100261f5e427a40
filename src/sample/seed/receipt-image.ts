import { concatBytes } from '@noble/hashes/utils.js'
import { zlibSync } from 'fflate'
import { crc32 } from '../../documents/zip/zip-writer'

const WIDTH = 96
const HEIGHT = 128
const SIGNATURE = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a)
/** 8 bits of red, green and blue; the standard's compression and filters; no interlace. */
const TRUECOLOUR = Uint8Array.of(8, 2, 0, 0, 0)
const NO_FILTER = 0

/** A PNG that looks like a receipt from afar: a band, and grey lines whose lengths follow from the amount. */
export function sampleReceiptImage(amount: number): Uint8Array {
  const rows = Array.from({ length: HEIGHT }, (_, y) =>
    Uint8Array.from({ length: 1 + 3 * WIDTH }, (_, at) =>
      at === 0 ? NO_FILTER : greyAt(Math.floor((at - 1) / 3), y, amount),
    ),
  )
  return concatBytes(
    SIGNATURE,
    chunk('IHDR', concatBytes(bigEndian(WIDTH), bigEndian(HEIGHT), TRUECOLOUR)),
    chunk('IDAT', zlibSync(concatBytes(...rows), { level: 6 })),
    chunk('IEND', new Uint8Array()),
  )
}

function greyAt(x: number, y: number, amount: number): number {
  const isTextLine = y > 12 && y < 112 && y % 9 === 0
  const lineEnd = ((Math.floor(amount / 1000) + 7 * y) % 50) + 38
  if (isTextLine && x > 8 && x < lineEnd) return 150
  return y < 10 ? 225 : 250
}

function chunk(type: string, data: Uint8Array): Uint8Array {
  const body = concatBytes(new TextEncoder().encode(type), data)
  return concatBytes(bigEndian(data.length), body, bigEndian(crc32(body)))
}

const bigEndian = (value: number) => Uint8Array.of(value >>> 24, value >>> 16, value >>> 8, value)
