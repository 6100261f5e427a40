import { ask, useAction } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { openWhatsAppChat } from '../../../page/sharing'

/**
 * Opens the chat with a bill's text, and answers whether it opened. Noted as sent only then, since the group's
 * other phones pass over it.
 */
export function useBillSending() {
  const markSent = useAction('bills', 'markSent')
  return useTask(async (invoiceId: string) => {
    const { phone, text } = await ask('bills', 'message', invoiceId)
    const opened = await openWhatsAppChat(phone, text)
    if (opened) await markSent(invoiceId)
    return opened
  })
}

/** Whose turn it is among those who still wait. A payer without a phone number who was left holds up nobody. */
export const nextInTurn = <Waiting>(
  waiting: readonly Waiting[],
  wasLeft: (one: Waiting) => boolean,
): Waiting | undefined => waiting[waiting.findIndex(wasLeft) + 1] ?? waiting[0]
