import { ask, useAction } from '../../page/door'
import { useTask } from '../../page/feedback'
import { openWhatsAppChat } from '../../page/sharing'

/** Opens the chat with a bill's text. Noted as sent only then, since the group's other phones pass over it. */
export function useBillSending() {
  const markSent = useAction('billing', 'markSent')
  return useTask(async (invoiceId: string) => {
    const { phone, text } = await ask('billing', 'message', invoiceId)
    if (await openWhatsAppChat(phone, text)) await markSent(invoiceId)
  })
}
