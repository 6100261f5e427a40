/*
 * Shows what a refund that is already stored came to, and offers its note for printing or sharing.
 * The dialog spreads the saved refund into the figures and hands only its id and number to the
 * note button. The figures and the button hold no state of the dialog, so other screens can use
 * them alone. The note itself is fetched through the printing door when the button is pressed.
 */
import PrintIcon from 'icon:print'
import ShareIcon from 'icon:share'
import { Button } from '../../page/buttons/button'
import { DialogFrame } from '../../page/dialogs/dialog-frame'
import { ask } from '../../page/door'
import { useTask } from '../../page/feedback'
import { Stack } from '../../page/layout/stacks'
import { printOrSharePaper, useHasPrinter } from '../../page/printing'
import { LabelValueRow } from '../../page/rows/value-rows'
import { labelOf } from '../../shared/labels/label-of'
import { paymentMethods } from '../../shared/labels/payments'
import { formatRupiah } from '../../shared/money'
import type { RefundMethod, RefundResult } from '../corrections/refund'

/**
 * The method is joined to the result because the payout row names it through labelOf.
 */
export type SavedRefund = RefundResult & { method: RefundMethod }

/**
 * Confirming and cancelling both run close, and the cancel label is null, because the refund is
 * already stored and nothing is left to call off. Passing saved makes the payout as prominent as
 * the total. With a receivableCredit of 50000 and a payout of 0, the figures show the total and
 * the credit and leave the payout row out.
 */
export const RefundSavedDialog = ({ refund, close }: { refund: SavedRefund; close: () => void }) => (
  <DialogFrame
    title="Retur tersimpan"
    confirmLabel="Selesai"
    confirmTestId="refund-done"
    cancelLabel={null}
    onConfirm={close}
    onCancel={close}
    testId="refund-saved"
  >
    <Stack gap="none">
      <LabelValueRow label="No. retur" value={refund.number} />
      <RefundFigures {...refund} saved />
    </Stack>
    <RefundNoteButton refundId={refund.refundId} number={refund.number} />
  </DialogFrame>
)

/** Once it is saved, what must be handed back counts as much as the total. */
export const RefundFigures = ({
  total,
  receivableCredit,
  payout,
  method,
  saved,
}: Omit<SavedRefund, 'refundId' | 'number'> & { saved?: boolean }) => (
  <>
    <LabelValueRow label="Total retur" value={formatRupiah(total)} emphasis testId="refund-total" />
    {receivableCredit > 0 && (
      <LabelValueRow label="Memotong piutang" value={formatRupiah(receivableCredit)} />
    )}
    {payout > 0 && (
      <LabelValueRow
        label={`Dikembalikan (${labelOf(paymentMethods, method)})`}
        value={formatRupiah(payout)}
        emphasis={saved}
      />
    )}
  </>
)

export function RefundNoteButton({
  refundId,
  number,
  copy = false,
}: {
  refundId: string
  number: string
  /**
   * Goes along with the request for the note. The sale detail sets it, while the dialog right
   * after saving leaves it false.
   */
  copy?: boolean
}) {
  // Decides the icon and the wording only. It is not handed to printOrSharePaper, so the label and
  // what that function does must stay in agreement.
  const hasPrinter = useHasPrinter()
  const printOrShareRefundNote = useTask(async () =>
    printOrSharePaper(await ask('printing', 'refundNote', refundId, copy), `Nota retur ${number}`),
  )
  return (
    <Button
      icon={hasPrinter ? <PrintIcon /> : <ShareIcon />}
      busy={printOrShareRefundNote.busy}
      onClick={printOrShareRefundNote}
      testId="refund-note"
    >
      {hasPrinter ? 'Cetak nota retur' : 'Bagikan nota retur'}
    </Button>
  )
}
