/*
 * Shows a bill's lines and totals, and lets an officer remove a line or add a charge or a
 * discount. Lines, totals and the permission to edit come from the caller; nothing here adds up
 * amounts or keeps a copy. Each change asks in a dialog first and then runs a billing action,
 * which is skipped when the dialog is left.
 */
import AddIcon from '@mui/icons-material/Add'
import CloseIcon from '@mui/icons-material/Close'
import RemoveIcon from '@mui/icons-material/Remove'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import { askReason } from '../../page/dialogs'
import { useAction } from '../../page/door'
import { RowGroup } from '../../page/rows/row-group'
import { SectionHeader } from '../../page/rows/section-header'
import { LabelValueRow } from '../../page/rows/value-rows'
import { isPreIssueBillStatus } from '../../shared/labels/billing'
import { formatRupiah } from '../../shared/money'
import type { BillDetail } from '../bill-detail'
import { askBillLine } from './bill-line-dialog'

/** What a bill consists of and comes to, with what an officer adds to it by hand. */
export function BillLines({ bill, lines, canEdit }: Pick<BillDetail, 'bill' | 'lines' | 'canEdit'>) {
  // What is left to pay appears only once the bill is issued, and the paid amount only when it
  // isn't zero. The buttons depend on `canEdit` for the whole bill, while each line's `canRemove`
  // decides whether that line can go.
  return (
    <>
      <SectionHeader title="Rincian" />
      <RowGroup>
        <Box sx={{ py: 1 }}>
          {lines.map(line => (
            <BillLineRow key={line.id} line={line} />
          ))}
        </Box>
        <Box sx={{ py: 1 }}>
          <LabelValueRow label="Total" value={formatRupiah(bill.subtotal)} emphasis />
          {bill.paid !== 0 && <LabelValueRow label="Sudah dibayar" value={formatRupiah(bill.paid)} />}
          {!isPreIssueBillStatus(bill.status) && (
            <LabelValueRow label="Sisa" value={formatRupiah(bill.rest)} emphasis />
          )}
        </Box>
      </RowGroup>
      {canEdit && <LineButtons invoiceId={bill.id} />}
    </>
  )
}

function BillLineRow({ line }: { line: BillDetail['lines'][number] }) {
  const { id, label, amount, canRemove } = line
  const removeLine = useAction('billing', 'removeLine', { done: 'Baris dihapus' })
  const remove = async () => {
    // With `min: 0` the reason may be empty, so the check below compares with undefined. A plain
    // truth test would take an empty reason for a cancelled dialog and leave the line in place.
    const reason = await askReason(`Hapus baris "${label}"?`, 'Hapus', { min: 0, destructive: true })
    if (reason !== undefined) await removeLine(id, reason)
  }
  return (
    <Box sx={{ display: 'flex', alignItems: 'center' }} data-testid={`bill-line-${id}`}>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <LabelValueRow label={label} value={formatRupiah(amount)} />
      </Box>
      {canRemove && (
        <IconButton onClick={remove} aria-label="Hapus baris" title="Hapus baris">
          <CloseIcon />
        </IconButton>
      )}
    </Box>
  )
}

function LineButtons({ invoiceId }: { invoiceId: string }) {
  // Both run the same action and differ only in the message shown when it is done.
  const addCharge = useAction('billing', 'addLine', { done: 'Baris ditambahkan' })
  const addDiscount = useAction('billing', 'addLine', { done: 'Potongan ditambahkan' })
  const charge = async () => {
    const line = await askBillLine('charge')
    if (!line) return
    const { text, amount } = line
    // The typed text serves as both label and note. The amount stays positive, so the line raises
    // the bill.
    await addCharge(invoiceId, {
      kind: 'FEE',
      code: 'FEE:manual',
      label: text,
      note: text,
      amountIdr: amount,
    })
  }
  const discount = async () => {
    const line = await askBillLine('discount')
    if (!line) return
    const { text, amount } = line
    // The dialog accepts only amounts above zero, so the sign is turned here: 25000 typed becomes
    // a line of -25000. A bill's subtotal is the sum of its lines, so without the minus a discount
    // would raise it.
    await addDiscount(invoiceId, {
      kind: 'DISCOUNT',
      code: 'DISCOUNT',
      label: text,
      note: text,
      amountIdr: -amount,
    })
  }
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1 }}>
      <Button
        variant="outlined"
        startIcon={<AddIcon />}
        onClick={charge}
        sx={{ px: 1.5 }}
        data-testid="bill-add-line"
      >
        Tambah baris
      </Button>
      <Button
        variant="outlined"
        startIcon={<RemoveIcon />}
        onClick={discount}
        sx={{ px: 1.5 }}
        data-testid="bill-discount"
      >
        Potongan
      </Button>
    </Box>
  )
}
