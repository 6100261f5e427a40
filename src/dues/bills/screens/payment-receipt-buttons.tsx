/*
 * Hands out the receipt of a recorded payment by two buttons that work apart from each other, each
 * busy with its own task. What is sent or printed is asked for at the tap, by the id of the
 * payment.
 */
import ChatIcon from 'icon:chat'
import PdfIcon from 'icon:picture_as_pdf'
import PrintIcon from 'icon:print'
import { Button } from '../../../page/buttons/button'
import { ask } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { printPaper, useHasPrinter } from '../../../page/printing'
import { openWhatsAppChat, shareGeneratedFile } from '../../../page/sharing'

interface PaymentReceiptButtonsProps {
  paymentId: string
  /** "KWT-…", which the file is named after. */
  number: string
}

/** The receipt of a payment: as a message to its payer, and on paper or, without a printer, as a file. */
export function PaymentReceiptButtons({ paymentId, number }: PaymentReceiptButtonsProps) {
  // Decides the icon, the label and the way of handing out together, so that the button does what
  // it says.
  const hasPrinter = useHasPrinter()
  const sendMessage = useTask(async () => {
    const { phone, text } = await ask('bills', 'receiptMessage', paymentId)
    await openWhatsAppChat(phone, text)
  })
  // Paper is fetched before printing starts, while the PDF is passed as a function, for
  // `shareGeneratedFile` to call.
  const handOut = useTask(async () =>
    hasPrinter
      ? printPaper(await ask('bills', 'receiptPaper', paymentId))
      : shareGeneratedFile(
          `kuitansi-${number}.pdf`,
          () => ask('bills', 'receiptPdf', paymentId),
          `Kuitansi ${number}`,
        ),
  )
  return (
    <>
      <Button
        icon={<ChatIcon />}
        onClick={sendMessage}
        busy={sendMessage.busy}
        testId={`receipt-wa-${paymentId}`}
      >
        Kuitansi WA
      </Button>
      <Button
        icon={hasPrinter ? <PrintIcon /> : <PdfIcon />}
        onClick={handOut}
        busy={handOut.busy}
        testId={`receipt-print-${paymentId}`}
      >
        {hasPrinter ? 'Cetak' : 'PDF'}
      </Button>
    </>
  )
}
