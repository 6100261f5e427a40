/*
 * Asks for a reason and, where needed, a supervisor's approval before a whole sale is voided. The
 * voidForm answer supplies the wording and decides which parts appear: the approval fields, the
 * request to the owner and the hint that one is pending. One form holds the input for both ways
 * out, voiding directly or sending a request, and both share the same closing step.
 */
import { Button } from '../../page/buttons/button'
import { noCredentials, SupervisorApproval } from '../../page/dialogs/approval'
import { DialogFrame } from '../../page/dialogs/dialog-frame'
import { useAction, useAnswer } from '../../page/door'
import { useForm } from '../../page/fields/form'
import { TextField } from '../../page/fields/text-field'
import { Text } from '../../page/layout/text'
import { SaveHint } from '../../page/rows/notice-card'
import { formatRupiah } from '../../shared/money'

/**
 * Passed to the approval block as the reason why a supervisor is needed.
 */
export const NO_RIGHT_TO_VOID = 'Anda tidak punya hak batal/retur.'

export function VoidSaleScreen({ saleId, close }: { saleId: string; close: () => void }) {
  const sale = useAnswer('sales', 'voidForm', saleId)
  // The credentials start as noCredentials and are part of the form even when the approval fields
  // are not shown, so confirming sends them either way.
  const { form, field } = useForm({ reason: '', credentials: noCredentials }, 'void')
  // Wraps close so that it is called without an argument, whatever the action hands to its
  // follow-up.
  const then = () => close()
  const confirm = useAction('sales', 'void', { done: 'Transaksi dibatalkan', then })
  // Gets only the sale id and the reason; the supervisor's credentials are not sent with a
  // request.
  const request = useAction('sales', 'requestVoid', {
    done: 'Permintaan pembatalan dikirim ke pemilik',
    then,
  })
  // In the confirmed payload saleId comes after the spread form, so the prop would win over a form
  // field of that name. While the void is running, the request button is disabled, so the two
  // cannot be started on top of each other from there. The sentence about balance and points
  // appears only for a sale with a customer.
  return (
    <DialogFrame
      title={`Batalkan ${sale.number}?`}
      confirmLabel={confirm.busy ? 'Memproses…' : 'Batalkan transaksi'}
      confirmTestId="void-confirm"
      destructive
      busy={confirm.busy}
      onConfirm={() => confirm({ ...form, saleId })}
      onCancel={close}
      otherAction={
        sale.canAskOwner && (
          <Button
            variant="text"
            disabled={confirm.busy}
            onClick={() => request(saleId, form.reason)}
            testId="void-request"
          >
            Minta ke pemilik
          </Button>
        )
      }
      hint={
        sale.isRequested && (
          <SaveHint tone="info">Permintaan pembatalan sudah dikirim — menunggu keputusan pemilik.</SaveHint>
        )
      }
      testId="void-dialog"
    >
      <Text>
        Seluruh transaksi {formatRupiah(sale.total)} dibatalkan: uang keluar dari kas/rekening, stok barang
        kembali, {sale.hasCustomer && 'saldo & poin pelanggan dikembalikan, '}dan struk ditandai DIBATALKAN.
      </Text>
      {sale.carriedNote && <Text>{sale.carriedNote}</Text>}
      <TextField label="Alasan pembatalan" hint="mis. salah input barang" {...field('reason')} />
      {sale.needsSupervisor && <SupervisorApproval reason={NO_RIGHT_TO_VOID} {...field('credentials')} />}
    </DialogFrame>
  )
}
