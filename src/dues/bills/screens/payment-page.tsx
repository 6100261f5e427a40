import { useState } from 'react'
import { type Answer, useAnswer } from '../../../page/door'
import type { Close } from '../../../page/stack/stack'
import type { PaymentStart } from '../answers/payment-form'
import { PaymentDone } from './payment-done'
import { PaymentForm } from './payment-form'

interface PaymentPageProps {
  start: PaymentStart
  /** The payer was chosen from a list, to which a button leads back. */
  isChosen?: boolean
  /** Opened to use what the payer has left with the group. */
  fromCredit?: boolean
  /** With `true` once the payment is in the books. */
  close: Close<true>
}

/** One payer's payment, from the ticked bills to the receipt. */
export function PaymentPage({ start, isChosen, fromCredit, close }: PaymentPageProps) {
  const form = useAnswer('bills', 'paymentForm', start)
  const [results, setResults] = useState<Answer<'bills', 'pay'>>()
  if (results) return <PaymentDone payer={form.payer} results={results} close={close} />
  return (
    <PaymentForm
      form={form}
      firstMethod={fromCredit ? 'SALDO' : form.methods[0]}
      chooseOther={isChosen ? () => close() : undefined}
      onPaid={setResults}
    />
  )
}
