import type { Close } from '../../../page/stack/stack'
import { PayerListPage } from './payer-list-page'
import { PaymentPage } from './payment-page'

interface ReceivePaymentScreenProps {
  /** Whose open bills are to be paid, all of them ticked. */
  memberId?: string
  /** The one bill to be paid; its payer's other bills stand beside it. */
  invoiceId?: string
  close: Close<void>
}

/** Takes money for bills. Without a member or a bill it begins with everybody who owes something. */
export function ReceivePaymentScreen({ memberId, invoiceId, close }: ReceivePaymentScreenProps) {
  if (invoiceId) return <PaymentPage start={{ invoiceId }} close={() => close()} />
  if (memberId) return <PaymentPage start={{ memberId }} close={() => close()} />
  return <PayerListPage close={close} />
}
