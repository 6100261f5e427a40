/*
 * Shows the stored QRIS picture, or a hint when this phone has none, with buttons to choose
 * another and to remove it. Both go through actions of the setup door: a picked picture is handed
 * over as bytes, while removal saves a null path. No state is kept here, so what appears follows
 * from the props.
 */
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { confirmDialog } from '../../page/dialogs/dialogs'
import { useAction } from '../../page/door'
import { PagePhoto } from '../../page/photos/photo'
import { takePhoto } from '../../page/photos/pick-photo'

/** Fine enough to be scanned from this phone's screen and from paper. */
const limits = { maxWidth: 1600, maxHeight: 1600, quality: 0.9 }

interface QrisPictureProps {
  /**
   * Null when no picture is set. A path with isHere false shows the hint, yet still offers the
   * removal button.
   */
  path: string | null
  /** Whether this phone has the picture that the path names. */
  isHere: boolean
  /**
   * False disables both buttons; the picture stays visible.
   */
  mayChange: boolean
}

/** The picture that payers scan. */
export function QrisPicture({ path, isHere, mayChange }: QrisPictureProps) {
  const saveImage = useAction('setup', 'saveQrisImage', { done: 'Gambar QRIS disimpan' })
  const save = useAction('setup', 'savePayments')
  const pick = async () => {
    const picked = await takePhoto('GALLERY', limits)
    // Without a pick nothing is saved, and the present picture stays.
    if (picked) saveImage(picked.bytes)
  }
  // Asks first; a refusal leaves the path as it is.
  const remove = async () => {
    if (await confirmDialog('Hapus gambar QRIS?', 'Hapus', { destructive: true }))
      save({ qrisImagePath: null })
  }
  return (
    <>
      {path && isHere ? (
        <PagePhoto photo={path} label="Gambar QRIS" maxHeight={220} testId="pay-qris-image" />
      ) : (
        <Typography color="textSecondary">
          Belum ada. Pilih foto/gambar QRIS dari galeri (disimpan di HP ini).
        </Typography>
      )}
      <Box sx={{ display: 'flex', gap: 1 }}>
        <Button
          variant="outlined"
          disabled={!mayChange}
          loading={saveImage.busy}
          onClick={pick}
          data-testid="pay-qris-pick"
        >
          Pilih gambar
        </Button>
        {path && (
          <Button color="error" disabled={!mayChange} onClick={remove} data-testid="pay-qris-remove">
            Hapus
          </Button>
        )}
      </Box>
    </>
  )
}
