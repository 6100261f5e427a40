/*
 * Lets the user attach a photo of an expense's receipt, or say that there is none and why. It
 * keeps no copy of the values: what it shows comes from `value`, and each edit goes to `onChange`
 * with only the fields that change, so the parent has to merge them into the rest and pass the
 * result back. Both photo buttons start the same task with a different source, and its `busy` flag
 * disables both while a pick is running.
 */
import CameraIcon from 'icon:photo_camera'
import GalleryIcon from 'icon:photo_library'
import { Button, ButtonRow } from '../../../page/buttons/button'
import type { PhotoSource } from '../../../page/dialogs/sheets'
import { useFillingTask } from '../../../page/feedback'
import { SwitchRow } from '../../../page/fields/choice-rows'
import { TextField } from '../../../page/fields/text-field'
import { Beside } from '../../../page/layout/stacks'
import { Note } from '../../../page/layout/text'
import { PhotoThumbnail } from '../../../page/photos/photo'
import type { PhotoBytes } from '../../../page/photos/photo-url'
import { takePhoto } from '../../../page/photos/pick-photo'
import { SectionHeader } from '../../../page/rows/section-header'

interface Receipt {
  photo: PhotoBytes | undefined
  /**
   * May be true while `photo` is set: the switch leaves the photo in place, and the note beside it
   * then says that it is not used.
   */
  hasNoReceipt: boolean
  noReceiptReason: string
}

interface ReceiptFieldsProps {
  value: Receipt
  onChange: (changes: Partial<Receipt>) => void
  /** The expense can't do without a photo, or a reason why there is none. */
  isRequired: boolean
}

/** The photo of an expense's receipt, or why there is none. */
export function ReceiptFields({ value, onChange, isRequired }: ReceiptFieldsProps) {
  const { photo, hasNoReceipt, noReceiptReason } = value
  const take = useFillingTask(async (source: PhotoSource) => {
    const picked = await takePhoto(source, { maxWidth: 1600, quality: 0.8 })
    // A pick that yields nothing leaves the earlier photo and the switch alone. A new photo also
    // turns the switch off, or it would count as unused at once.
    if (picked) onChange({ photo: picked.bytes, hasNoReceipt: false })
  })
  // Turning the switch off hides the reason but does not clear it, so the text is back when the
  // switch is turned on again.
  return (
    <>
      <SectionHeader title={isRequired ? 'Foto nota (wajib)' : 'Foto nota'} />
      {photo && (
        <Beside
          start={<PhotoThumbnail photo={photo} label="Foto nota" size={64} opens testId="expense-photo" />}
        >
          <Note>
            {hasNoReceipt
              ? 'Foto ini tidak dipakai selama "Nota tidak ada" menyala.'
              : 'Foto nota tersimpan di HP ini.'}
          </Note>
        </Beside>
      )}
      <ButtonRow>
        <Button
          icon={<CameraIcon />}
          onClick={() => take('CAMERA')}
          disabled={take.busy}
          testId="expense-camera"
        >
          Foto nota
        </Button>
        <Button
          icon={<GalleryIcon />}
          onClick={() => take('GALLERY')}
          disabled={take.busy}
          testId="expense-gallery"
        >
          Dari galeri
        </Button>
      </ButtonRow>
      <SwitchRow
        label="Nota tidak ada"
        detail="Tulis alasannya. Laporan menandainya: tanpa nota"
        value={hasNoReceipt}
        onChange={on => onChange({ hasNoReceipt: on })}
        testId="expense-no-receipt"
      />
      {hasNoReceipt && (
        <TextField
          label="Alasan nota tidak ada"
          value={noReceiptReason}
          onChange={text => onChange({ noReceiptReason: text })}
          maxLength={120}
          autoFocus={noReceiptReason === ''}
          testId="expense-no-receipt-reason"
        />
      )}
    </>
  )
}
