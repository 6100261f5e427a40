import ChatIcon from '@mui/icons-material/ChatOutlined'
import PdfIcon from '@mui/icons-material/PictureAsPdfOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { ask } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { openWhatsAppChat, shareGeneratedFile } from '../../../page/sharing'

interface PaymentReceiptButtonsProps {
  paymentId: string
  /** "KWT-…", which the file is named after. */
  number: string
}

/** The receipt of a payment, as a message to its payer or as a file. */
export function PaymentReceiptButtons({ paymentId, number }: PaymentReceiptButtonsProps) {
  const sendMessage = useTask(async () => {
    const { phone, text } = await ask('bills', 'receiptMessage', paymentId)
    await openWhatsAppChat(phone, text)
  })
  const sharePdf = useTask(() =>
    shareGeneratedFile(
      `kuitansi-${number}.pdf`,
      () => ask('bills', 'receiptPdf', paymentId),
      `Kuitansi ${number}`,
    ),
  )
  return (
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
      <Button
        variant="outlined"
        startIcon={<ChatIcon />}
        onClick={() => sendMessage()}
        loading={sendMessage.busy}
        data-testid={`receipt-wa-${paymentId}`}
      >
        Kuitansi WA
      </Button>
      <Button
        variant="outlined"
        startIcon={<PdfIcon />}
        onClick={() => sharePdf()}
        loading={sharePdf.busy}
        data-testid={`receipt-print-${paymentId}`}
      >
        PDF
      </Button>
    </Box>
  )
}
