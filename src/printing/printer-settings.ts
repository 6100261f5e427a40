import type { AppDatabase } from '../core/database'
import { getSetting, putSetting } from '../core/settings'
import { nowIso } from '../core/time'
import { asJsonObject } from '../shared/json'

/** The receipt printer of this phone alone. */
export interface PrinterSettings {
  /** Empty without a printer. A browser tells no address: any word says that one was chosen. */
  mac: string
  name: string
  widthMm: number
  /** "NATIVE" leaves the drawing of a QR code to the printer, which not every one can do. */
  qrMode: 'IMAGE' | 'NATIVE'
}

const KEY = 'printer.mobile'

const storedSettings = (db: AppDatabase) => asJsonObject(getSetting(db, KEY))

export function readPrinterSettings(db: AppDatabase): PrinterSettings {
  const { mac, name, widthMm, qrMode } = storedSettings(db)
  return {
    mac: typeof mac === 'string' ? mac : '',
    name: typeof name === 'string' ? name : '',
    widthMm: typeof widthMm === 'number' ? widthMm : 58,
    qrMode: qrMode === 'NATIVE' ? 'NATIVE' : 'IMAGE',
  }
}

export const savePrinterSettings = (db: AppDatabase, changes: Partial<PrinterSettings>): void =>
  putSetting(db, KEY, { ...storedSettings(db), ...changes }, nowIso())

/** How many letters fit into a line of the paper. */
export const paperColumns = ({ widthMm }: PrinterSettings): number => (widthMm < 80 ? 32 : 48)

export const receiptPrintedMessage = ({ name }: PrinterSettings, label: string): string =>
  `${label} tercetak di ${name.trim() || 'printer'}`
