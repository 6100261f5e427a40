import type { AppDatabase } from '../core/database'
import { businessName } from '../group/business-profile'
import { AppIdentity } from '../shared/identity'
import {
  centeredWrappedLines,
  type Paper,
  type ReceiptLine,
  receiptLine,
  receiptRule,
  receiptTitle,
  renderLinesToText,
  twoColumnRow,
} from '../shared/receipt-lines'
import { encodeForPrinter } from './encoder'
import { paperColumns, readPrinterSettings, receiptPrintedMessage } from './printer-settings'

/** Whether the lines go to the printer ("struk") or into a message ("teks"). */
export type PaperChannel = 'struk' | 'teks'

/** Lays a document out for this phone's paper. `label` is what the message calls it when it has been printed. */
export function preparePaper(
  db: AppDatabase,
  label: string,
  layOut: (columns: number, channel: PaperChannel) => ReceiptLine[],
): Paper {
  const printer = readPrinterSettings(db)
  const columns = paperColumns(printer)
  return {
    text: renderLinesToText(layOut(columns, 'teks'), columns),
    print: printer.mac
      ? {
          bytes: encodeForPrinter(layOut(columns, 'struk'), columns, printer.qrMode),
          message: receiptPrintedMessage(printer, label),
        }
      : undefined,
  }
}

/** Shows whether the width is right, and whether the printer can do QR codes in the chosen way. */
export const testPaper = (db: AppDatabase): Paper =>
  preparePaper(db, 'Tes', columns => [
    ...centeredWrappedLines(businessName(db), columns, { bold: true }),
    receiptTitle('CETAK TES'),
    receiptRule(columns),
    twoColumnRow('Kiri', 'Kanan', columns),
    receiptRule(columns),
    receiptLine(AppIdentity.current.displayName, { align: 'center', qr: true }),
  ])
