/*
 * Lists the lines of a bill above its sums and lets an officer add or remove lines. Nothing is
 * added up or kept here: lines and sums come from the answer, and changes go out through actions.
 * Adding depends on `canEdit` for the whole bill, removing on `canRemove` of the single line.
 */
import AddIcon from 'icon:add'
import CloseIcon from 'icon:close'
import RemoveIcon from 'icon:remove'
import { Button, ButtonRow, IconButton } from '../../../page/buttons/button'
import { askReason } from '../../../page/dialogs/dialogs'
import { useAction } from '../../../page/door'
import { RowBlock, RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { LabelValueRow } from '../../../page/rows/value-rows'
import { push } from '../../../page/stack/stack'
import { isPreIssueBillStatus } from '../../../shared/labels/billing'
import { formatRupiah } from '../../../shared/money'
import type { BillDetail } from '../answers/bill-detail'
import { NewLineDialog } from './bill-line-dialog'

/** What a bill consists of and comes to, with what an officer adds to it by hand. */
export function BillLines({ bill, lines, canEdit }: Pick<BillDetail, 'bill' | 'lines' | 'canEdit'>) {
  // What remains to be paid is left out before issue and for a void bill, since neither is being
  // asked for. The paid row appears for any sum other than zero.
  return (
    <>
      <SectionHeader title="Rincian" />
      <RowGroup>
        <RowBlock>
          {lines.map(line => (
            <BillLineRow key={line.id} line={line} />
          ))}
          {canEdit && <LineButtons invoiceId={bill.id} />}
        </RowBlock>
        <RowBlock>
          <LabelValueRow label="Total" value={formatRupiah(bill.subtotal)} emphasis />
          {bill.paid !== 0 && <LabelValueRow label="Sudah dibayar" value={formatRupiah(bill.paid)} />}
          {!isPreIssueBillStatus(bill.status) && bill.status !== 'VOID' && (
            <LabelValueRow label="Sisa" value={formatRupiah(bill.rest)} emphasis />
          )}
        </RowBlock>
      </RowGroup>
    </>
  )
}

/**
 * Each row is its own component because it calls a hook; calling `useAction` inside the `map`
 * would change the number of hooks with the number of lines.
 */
function BillLineRow({ line }: { line: BillDetail['lines'][number] }) {
  const { id, label, amount, canRemove } = line
  const removeLine = useAction('bills', 'removeLine', { done: 'Baris dihapus' })
  const remove = async () => {
    const reason = await askReason(`Hapus baris "${label}"?`, 'Hapus', { min: 0, destructive: true })
    // Compared with `undefined` because the reason may be empty (`min: 0`). A plain truth test
    // would take an empty reason for a cancelled question and keep the line.
    if (reason !== undefined) await removeLine(id, reason)
  }
  return (
    <LabelValueRow
      label={label}
      value={formatRupiah(amount)}
      action={canRemove && <IconButton icon={<CloseIcon />} onClick={remove} label="Hapus baris" />}
      testId={`bill-line-${id}`}
    />
  )
}

function LineButtons({ invoiceId }: { invoiceId: string }) {
  // `type` picks the texts, the kind and the sign from the table of the dialog, so both buttons
  // share this one way in.
  const open = (type: 'charge' | 'discount') =>
    push<void>(close => <NewLineDialog invoiceId={invoiceId} type={type} close={close} />)
  return (
    <ButtonRow>
      <Button icon={<AddIcon />} onClick={() => open('charge')} testId="bill-add-line">
        Tambah baris
      </Button>
      <Button icon={<RemoveIcon />} onClick={() => open('discount')} testId="bill-discount">
        Potongan
      </Button>
    </ButtonRow>
  )
}
