/*
 * Shows the payments of a sale with their proof photos, one row each. A payment without a proof
 * offers a button to add one; a payment with a proof opens PaymentProofView, where it can be
 * replaced or deleted. Whether the user may change proofs is decided once for the sale and passed
 * down to each row.
 */
import AddPhotoIcon from 'icon:add_a_photo'
import ReceiptIcon from 'icon:receipt_long'
import { Button } from '../../page/buttons/button'
import { PhotoThumbnail } from '../../page/photos/photo'
import { ListRow } from '../../page/rows/list-row'
import { RowBlock, RowGroup } from '../../page/rows/row-group'
import { SectionHeader } from '../../page/rows/section-header'
import { push } from '../../page/stack/stack'
import { PaymentProofView, type ShownProof, useProofPicker } from './payment-proof-view'
import type { SaleDetail } from './sale-detail-screen'

export function PaymentProofSection({ saleId, sale }: { saleId: string; sale: SaleDetail }) {
  if (sale.payments.length === 0) return null
  return (
    <>
      <SectionHeader title="Bukti bayar" />
      <RowGroup>
        {sale.payments.map(({ id, label, proof }) => (
          <PaymentProofRow
            key={id}
            saleId={saleId}
            paymentId={id}
            label={label}
            proof={proof}
            canEdit={sale.canEditProofs}
          />
        ))}
      </RowGroup>
    </>
  )
}

interface PaymentProofRowProps {
  saleId: string
  paymentId: string
  label?: string
  proof?: ShownProof
  canEdit: boolean
}

/**
 * The rest object carries saleId, paymentId and canEdit together, so that it can go unchanged to
 * the picker and to the view.
 */
function PaymentProofRow({ label, proof, ...payment }: PaymentProofRowProps) {
  const { paymentId, canEdit } = payment
  // Called before the early return below, since React needs the same hooks on every render, with
  // or without a proof.
  const add = useProofPicker(payment, 'Foto bukti disimpan')
  const row = { icon: <ReceiptIcon />, testId: `proof-row-${paymentId}` }
  if (!proof)
    return (
      <>
        <ListRow {...row} title={label ?? 'Bukti bayar'} detail="Belum ada foto bukti." />
        {canEdit && (
          <RowBlock>
            <Button
              icon={<AddPhotoIcon />}
              busy={add.busy}
              onClick={add.pick}
              testId={`proof-add-${paymentId}`}
            >
              Tambah foto bukti
            </Button>
          </RowBlock>
        )}
      </>
    )
  const openProofView = () => push(close => <PaymentProofView {...payment} proof={proof} close={close} />)
  // Used when this device has no path to the photo. The view downloads it on opening if the server
  // has it; otherwise there is nothing to fetch.
  const elsewhere = proof.isOnServer ? 'Ketuk untuk mengunduh' : 'Foto ada di HP lain'
  return (
    <ListRow
      {...row}
      leading={proof.path && <PhotoThumbnail photo={proof.path} label="Foto bukti bayar" />}
      title={label ?? 'Foto bukti bayar'}
      detail={`${proof.path ? proof.storage : elsewhere} · sampai ${proof.keptUntil}`}
      wholeDetail
      trailing={null}
      onClick={openProofView}
      action={
        <Button variant="text" onClick={openProofView} testId={`proof-view-${paymentId}`}>
          Lihat
        </Button>
      }
    />
  )
}
