/*
 * Publishes the printing functions as one object, each wrapped in `read` or `write`. A wrapped
 * function gets the service context first, then the caller's own arguments, as `changes` does in
 * `saveSettings`.
 */
import { read, write } from '../app/door'
import { refundNotePaper, saleReceiptPaper } from '../sales/sale-receipts'
import { loadInviteSwitch, setInviteFooter } from './invite-footer'
import { testPaper } from './paper'
import { type PrinterSettings, readPrinterSettings, savePrinterSettings } from './printer-settings'

export const printing = {
  settings: read(({ db }) => readPrinterSettings(db)),
  saveSettings: write(({ db }, changes: Partial<PrinterSettings>) => savePrinterSettings(db, changes)),
  testPaper: read(({ db }) => testPaper(db)),

  saleReceipt: read(saleReceiptPaper),
  refundNote: read(refundNotePaper),

  invite: read(loadInviteSwitch),
  setInvite: write(setInviteFooter),
}
