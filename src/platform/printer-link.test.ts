/*
 * Prints to made-up serial ports under fake timers, so that retry pauses, time limits and the
 * delayed closing pass at once. A made-up port can refuse, break off or fall silent, and records
 * when it was opened and the size of each finished write. The tests compare that record with the
 * error the caller gets.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { faultSource } from '../shared/error-summary'
import { createPrinterLink, type SerialPort } from './printer-link'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A printer that refuses so many calls, and breaks off or falls silent after so many bytes. */
function aPrinter({ refusals = 0, breaksAfter = Infinity, silentAfter = Infinity, bluetoothOn = true } = {}) {
  const start = Date.now()
  const seen = { calledAt: [] as number[], pieces: [] as number[] }
  const port = {
    writable: null as SerialPort['writable'],
    async open() {
      // push returns the new length, which counts the calls: with one refusal the first call
      // throws and the second opens.
      if (seen.calledAt.push(Date.now() - start) <= refusals) throw new Error('Failed to open serial port.')
      port.writable = new WritableStream({
        async write(piece) {
          // Sums the finished pieces only. With breaksAfter 256 the first piece finds 0 and
          // passes; the second finds 256 and throws.
          const taken = seen.pieces.reduce((sum, size) => sum + size, 0)
          if (taken >= breaksAfter) throw new Error('The device has been lost.')
          // This never settles, so only the link's own time limit can end the write.
          if (taken >= silentAfter) await new Promise(() => {})
          seen.pieces.push(piece.length)
        },
      })
    },
    async close() {
      port.writable = null
    },
    forget: async () => {},
  }
  const link = createPrinterLink({
    serial: { getPorts: async () => [port], requestPort: async () => port },
    bluetooth: { getAvailability: async () => bluetoothOn },
  })
  return { link, port, seen }
}

test.each([
  { printer: {}, code: undefined, calledAt: [0], pieces: [256, 256, 256, 232] },
  { printer: { refusals: 1 }, code: undefined, calledAt: [0, 700], pieces: [256, 256, 256, 232] },
  { printer: { refusals: 2 }, code: 'PRINTER_OFFLINE', calledAt: [0, 700], pieces: [] },
  { printer: { refusals: 2, bluetoothOn: false }, code: 'BT_OFF', calledAt: [0, 700], pieces: [] },
  { printer: { breaksAfter: 256 }, code: 'PRINT_FAILED', calledAt: [0], pieces: [256] },
  { printer: { silentAfter: 512 }, code: 'PRINT_FAILED', calledAt: [0], pieces: [256, 256] },
])('1,000 bytes to a printer with $printer', async ({ printer, code, ...expected }) => {
  const { link, seen } = aPrinter(printer)
  // The handler is attached before the clock runs; a rejection during the timers would otherwise
  // count as unhandled.
  const printing = link.print(new Uint8Array(1000)).catch(error => error)
  await vi.runAllTimersAsync()
  const error = await printing
  expect(error?.code).toBe(code)
  expect(seen).toEqual(expected)
  if (error) expect(faultSource(error, 'page')).toBe('printer')
})

test('receipts follow one another over one connection, which ends ten seconds after the last', async () => {
  const { link, port, seen } = aPrinter()
  // The second receipt waits for the first: 300 bytes go as 256 and 44, and only then come the 5.
  await Promise.all([link.print(new Uint8Array(300)), link.print(new Uint8Array(5))])
  await vi.advanceTimersByTimeAsync(9000)
  // Printing at 9 seconds cancels the pending close and starts the ten seconds anew: the port is
  // open at 18 and closed at 19.
  await link.print(new Uint8Array(7))
  await vi.advanceTimersByTimeAsync(9000)
  expect(seen).toEqual({ calledAt: [0], pieces: [256, 44, 5, 7] })
  expect(port.writable).not.toBeNull()
  await vi.advanceTimersByTimeAsync(1000)
  expect(port.writable).toBeNull()
})

test('a new printer takes the place of the old one, and closing the list changes nothing', async () => {
  const ports = new Set<SerialPort>()
  let closesList = false
  const link = createPrinterLink({
    serial: {
      getPorts: async () => [...ports],
      async requestPort() {
        if (closesList) throw new DOMException('No port selected by the user.', 'NotFoundError')
        // Forgetting takes the port out of the set, so that getPorts no longer lists it.
        const port: SerialPort = { ...aPrinter().port, forget: async () => void ports.delete(port) }
        ports.add(port)
        return port
      },
    },
  })
  await link.choose()
  const [first] = ports
  expect(await link.choose()).toBe(true)
  closesList = true
  expect(await link.choose()).toBe(false)
  // One port remains and it isn't the first: the second choice forgot the old one, and the closed
  // list forgot nothing.
  expect([...ports].map(port => port === first)).toEqual([false])
  await link.forget()
  await expect(link.print(new Uint8Array(1))).rejects.toMatchObject({ code: 'BT_PERMISSION' })
})
