import { ask, useAction } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { openWhatsAppChat } from '../../../page/sharing'

/**
 * Opens the chat with a bill's text. Noted as sent only once it opened, since the group's other phones pass over it.
 * Answers whether the bill is done with for now: sent, or without a number to send it to.
 */
export function useBillSending() {
  const markSent = useAction('bills', 'markSent')
  return useTask(async (invoiceId: string) => {
    const { phone, text } = await ask('bills', 'message', invoiceId)
    const isSent = await openWhatsAppChat(phone, text)
    if (isSent) await markSent(invoiceId)
    return isSent || !phone
  })
}
