/*
 * Holds the two optional parts of the report form: pictures and technical information. Both leave
 * their values to the form and report changes through `onChange`; just the busy state of the
 * picture task and whether the card is unfolded live here. A picture is taken or chosen, checked
 * for size and then added to the form's list.
 */
import RemoveIcon from 'icon:close'
import UnfoldIcon from 'icon:keyboard_arrow_down'
import FoldIcon from 'icon:keyboard_arrow_up'
import CameraIcon from 'icon:photo_camera'
import GalleryIcon from 'icon:photo_library'
import { type Dispatch, type SetStateAction, useState } from 'react'
import { Button, ButtonRow, IconButton } from '../../page/buttons/button'
import type { PhotoSource } from '../../page/dialogs/sheets'
import { useFillingTask } from '../../page/feedback'
import { SwitchRow } from '../../page/fields/choice-rows'
import { Note, Text } from '../../page/layout/text'
import { showInfoSnackbar } from '../../page/messages/messages'
import { PhotoThumbnail } from '../../page/photos/photo'
import type { PhotoBytes } from '../../page/photos/photo-url'
import { takePhoto } from '../../page/photos/pick-photo'
import { ListRow } from '../../page/rows/list-row'
import { RowBlock, RowGroup } from '../../page/rows/row-group'
import { SectionHeader } from '../../page/rows/section-header'
import { ticketLimits } from '../../shared/labels/support'

interface ReportPicturesProps {
  pictures: readonly PhotoBytes[]
  /**
   * A state setter and not a plain callback, because adding needs the updater form, which sees the
   * list as it is at that moment.
   */
  onChange: Dispatch<SetStateAction<readonly PhotoBytes[]>>
}

/**
 * Removal compares by reference, so of two pictures with equal bytes just the one tapped goes. The
 * rows are keyed by place and renumbered: after removing "Gambar 1" of three, the others become 1
 * and 2.
 */
export function ReportPictures({ pictures, onChange }: ReportPicturesProps) {
  // Turns off both buttons at the limit; the cut when adding holds the same limit once more.
  const isFull = pictures.length >= ticketLimits.pictures
  const add = useFillingTask(async (source: PhotoSource) => {
    // Bounds the sides and the quality, not the bytes, so the size still has to be checked below.
    const photo = await takePhoto(source, { maxWidth: 3200, maxHeight: 3200, quality: 0.8 })
    // Nothing comes back when no picture was chosen; the list then stays as it is, without a
    // message.
    if (!photo) return
    // A picture of exactly the limit is accepted. One above it is dropped with a message, and the
    // earlier ones stay. Adding works on the newest list instead of `pictures`, which may be
    // outdated after the wait for the camera.
    if (photo.bytes.length > ticketLimits.pictureBytes)
      showInfoSnackbar('Gambar terlalu besar. Pilih gambar lain.')
    else onChange(before => [...before, photo.bytes].slice(0, ticketLimits.pictures))
  })
  return (
    <>
      <SectionHeader title="Tambah gambar (tidak wajib)" />
      {pictures.length > 0 && (
        <RowGroup>
          {pictures.map((picture, place) => (
            <ListRow
              key={place}
              leading={<PhotoThumbnail photo={picture} label={`Gambar ${place + 1}`} size={88} />}
              title={`Gambar ${place + 1}`}
              action={
                <IconButton
                  icon={<RemoveIcon />}
                  label="Hapus gambar"
                  onClick={() => onChange(pictures.filter(other => other !== picture))}
                />
              }
            />
          ))}
        </RowGroup>
      )}
      <ButtonRow>
        <Button
          icon={<CameraIcon />}
          disabled={isFull || add.busy}
          onClick={() => add('CAMERA')}
          testId="support-photo"
        >
          Ambil foto
        </Button>
        <Button
          icon={<GalleryIcon />}
          disabled={isFull || add.busy}
          onClick={() => add('GALLERY')}
          testId="support-gallery"
        >
          Pilih dari galeri
        </Button>
      </ButtonRow>
      <Note>Pastikan gambar tidak memuat data pelanggan yang tidak perlu.</Note>
    </>
  )
}

interface DiagnosticsCardProps {
  text: string
  included: boolean
  onChange: (included: boolean) => void
}

/** Shows the technical information as it will be sent. */
export function DiagnosticsCard({ text, included, onChange }: DiagnosticsCardProps) {
  // Starts folded. The switch sits inside the fold, but the row's detail says "Tidak disertakan"
  // even when folded, so the choice stays visible. Turning it off also hides the text, as nothing
  // of it will be sent.
  const [isOpen, setOpen] = useState(false)
  return (
    <RowGroup>
      <ListRow
        title="Info teknis yang ikut terkirim"
        detail={included ? 'Tidak ada nama, nomor HP, atau transaksi pelanggan.' : 'Tidak disertakan'}
        trailing={isOpen ? <FoldIcon /> : <UnfoldIcon />}
        onClick={() => setOpen(!isOpen)}
        testId="support-diag"
      />
      {isOpen && (
        <RowBlock>
          <SwitchRow
            label="Sertakan info teknis"
            value={included}
            onChange={onChange}
            testId="support-diag-switch"
          />
          {included && (
            <Text size="code" testId="support-diag-text">
              {text}
            </Text>
          )}
        </RowBlock>
      )}
    </RowGroup>
  )
}
