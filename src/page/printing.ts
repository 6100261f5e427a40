import { browserPrinterLink, newPrinterError } from '../platform/printer-link'
import type { Paper } from '../shared/receipt-lines'
import { useAnswer } from './door'
import { showInfoSnackbar } from './messages/messages'
import { shareText } from './sharing'

/** The page holds it, because a worker can't ask for a printer. None in a browser that can't reach one. */
export const printerLink = browserPrinterLink()

/** Whether a button may promise paper. */
export const useHasPrinter = (): boolean =>
  useAnswer('printing', 'settings').mac !== '' && printerLink !== undefined

export async function printPaper({ print }: Paper): Promise<void> {
  if (!print || !printerLink) throw newPrinterError('NO_PRINTER')
  await printerLink.print(print.bytes)
  showInfoSnackbar(print.message)
}

/** Without a printer the same lines go out as a message. */
export async function printOrSharePaper(paper: Paper, subject: string): Promise<void> {
  await (paper.print && printerLink ? printPaper(paper) : shareText(paper.text, subject))
}
