/*
 * Shows the QRIS picture and lets it be replaced or removed. A new picture goes from the gallery
 * through saveQrisImage as bytes, whereas removal is a change of the payment settings that clears
 * the path.
 */
import { Button } from '../../page/buttons/button'
import { confirmDialog } from '../../page/dialogs/dialogs'
import { useAction } from '../../page/door'
import { Inline } from '../../page/layout/stacks'
import { Text } from '../../page/layout/text'
import { PagePhoto } from '../../page/photos/photo'
import { takePhoto } from '../../page/photos/pick-photo'

/** Fine enough to be scanned from this phone's screen and from paper. */
const limits = { maxWidth: 1600, maxHeight: 1600, quality: 0.9 }

interface QrisPictureProps {
  /**
   * Null when no picture is set. A path alone doesn't prove that the file is on this phone.
   */
  path: string | null
  /** Whether this phone has the picture that the path names. */
  isHere: boolean
  mayChange: boolean
}

/** The picture that payers scan. */
export function QrisPicture({ path, isHere, mayChange }: QrisPictureProps) {
  const saveImage = useAction('group', 'saveQrisImage', { done: 'Gambar QRIS disimpan' })
  const save = useAction('group', 'savePayments')
  const pick = async () => {
    // Leaving the gallery without a choice gives nothing, and the present picture stays.
    const picked = await takePhoto('GALLERY', limits)
    if (picked) saveImage(picked.bytes)
  }
  // Clears the path only; the settings code deletes older picture files when the next one is
  // saved.
  const removeQrisImage = async () => {
    if (await confirmDialog('Hapus gambar QRIS?', 'Hapus', { destructive: true }))
      save({ clearQrisImage: true })
  }
  // The picture needs both the path and the file, but the remove button needs only the path. With
  // a path whose file is on another phone, the text for "none yet" appears and the path can still
  // be removed.
  return (
    <>
      {path && isHere ? (
        <PagePhoto photo={path} label="Gambar QRIS" maxHeight={220} testId="pay-qris-image" />
      ) : (
        <Text tone="muted">Belum ada. Pilih foto/gambar QRIS dari galeri (disimpan di HP ini).</Text>
      )}
      <Inline>
        <Button disabled={!mayChange} busy={saveImage.busy} onClick={pick} testId="pay-qris-pick">
          Pilih gambar
        </Button>
        {path && (
          <Button
            variant="text"
            disabled={!mayChange}
            onClick={removeQrisImage}
            testId="pay-qris-remove"
            destructive
          >
            Hapus
          </Button>
        )}
      </Inline>
    </>
  )
}
