import { AppError } from '../shared/errors'

/*
 * Web Serial reaches the Bluetooth printers that are paired in the phone's settings. Ready-made drivers swallow a
 * failed write, and half a receipt would count as printed.
 */

export interface SerialPort {
  /** There while the port is open. */
  readonly writable: WritableStream<Uint8Array> | null
  open(options: { baudRate: number }): Promise<void>
  close(): Promise<void>
  forget(): Promise<void>
}

/** What the link needs of the browser's `navigator`. */
export interface SerialBrowser {
  serial: { getPorts(): Promise<SerialPort[]>; requestPort(): Promise<SerialPort> }
  bluetooth?: { getAvailability(): Promise<boolean> }
}

export interface PrinterLink {
  /** Shows the browser's own list, within a tap. Answers whether a printer was chosen. */
  choose(): Promise<boolean>
  forget(): Promise<void>
  print(bytes: Uint8Array): Promise<void>
}

const PATIENCE_MS = 8000
const RETRY_PAUSE_MS = 700
const PIECE_BYTES = 256
/** Others share the printer; but closing at once would cut off what it still holds. */
const LET_GO_MS = 10_000

const messages = {
  NO_PRINTER: 'Printer belum dipilih. Buka Pengaturan, lalu Printer.',
  BT_PERMISSION: 'Izin memakai printer belum diberikan.',
  BT_OFF: 'Bluetooth mati. Nyalakan dulu.',
  PRINTER_OFFLINE: 'Printer tidak terhubung. Nyalakan dan dekatkan ke HP.',
  PRINT_FAILED: 'Cetak terputus. Periksa kertas dan printer, lalu cetak lagi.',
}

export const newPrinterError = (code: keyof typeof messages, cause?: unknown) =>
  new AppError(code, messages[code], cause === undefined ? undefined : String(cause))

/** None in a browser that can't reach printers. */
export const browserPrinterLink = (): PrinterLink | undefined =>
  'serial' in navigator ? createPrinterLink(navigator as unknown as SerialBrowser) : undefined

export function createPrinterLink(browser: SerialBrowser): PrinterLink {
  let lastTurn: Promise<unknown> = Promise.resolve()
  let letGo: ReturnType<typeof setTimeout> | undefined

  /** Two receipts must not be mixed, nor the port be closed under one. */
  function inTurn(work: () => Promise<void>): Promise<void> {
    const turn = lastTurn.then(work)
    lastTurn = turn.catch(() => {})
    return turn
  }

  async function print(bytes: Uint8Array): Promise<void> {
    clearTimeout(letGo)
    const [port] = await browser.serial.getPorts().catch(refusePermission)
    if (!port) throw newPrinterError('BT_PERMISSION')
    try {
      await connect(browser, port)
      await send(port, bytes)
    } finally {
      letGo = setTimeout(() => inTurn(() => disconnect(port)), LET_GO_MS)
    }
  }

  const forgetAllBut = (kept?: SerialPort) =>
    inTurn(async () => {
      for (const port of await browser.serial.getPorts()) {
        if (port === kept) continue
        await disconnect(port)
        await port.forget()
      }
    })

  return {
    async choose() {
      const port = await browser.serial
        .requestPort()
        .catch(error => (wasListClosed(error) ? undefined : refusePermission(error)))
      if (port) await forgetAllBut(port)
      return port !== undefined
    },
    forget: () => forgetAllBut(),
    print: bytes => inTurn(() => print(bytes)),
  }
}

const wasListClosed = (error: Error): boolean => error.name === 'NotFoundError'

function refusePermission(cause: unknown): never {
  throw newPrinterError('BT_PERMISSION', cause)
}

async function connect({ bluetooth }: SerialBrowser, port: SerialPort): Promise<void> {
  // Over Bluetooth the rate means nothing, but one must be given.
  const open = async () => port.writable || (await inTime(port.open({ baudRate: 9600 })))
  try {
    await open().catch(() => pause(RETRY_PAUSE_MS).then(open))
  } catch (error) {
    const isOff = (await bluetooth?.getAvailability().catch(() => true)) === false
    throw newPrinterError(isOff ? 'BT_OFF' : 'PRINTER_OFFLINE', error)
  }
}

/** After a break nothing is sent again: the person looks at the paper and decides. */
async function send(port: SerialPort, bytes: Uint8Array): Promise<void> {
  try {
    const writer = port.writable!.getWriter()
    try {
      for (let from = 0; from < bytes.length; from += PIECE_BYTES)
        await inTime(writer.write(bytes.slice(from, from + PIECE_BYTES)))
    } finally {
      writer.releaseLock()
    }
  } catch (error) {
    await disconnect(port)
    throw newPrinterError('PRINT_FAILED', error)
  }
}

/** A port that is closed already, or gone, is as good as closed. */
const disconnect = (port: SerialPort): Promise<void> => inTime(port.close()).catch(() => {})

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

const inTime = <T>(work: Promise<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('the printer does not answer')), PATIENCE_MS)
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
