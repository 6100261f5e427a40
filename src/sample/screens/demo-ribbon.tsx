import { Button } from '../../page/buttons/button'
import { useAction, useAnswer } from '../../page/door'
import { NoticeCard } from '../../page/rows/notice-card'
import { buildSettings } from '../../shared/build-settings'
import styles from './demo-ribbon.module.css'

const WHOSE_BOOKS = 'Data contoh. Tidak tersimpan ke kelompok Anda.'

/** Says whose books these are while the sample is open, and leads out of it. */
export const DemoRibbon = () =>
  useAnswer('sample', 'isOpen') && (
    <aside className={styles.ribbon} data-tone="warning" data-testid="vivov-sample-ribbon">
      <span>{WHOSE_BOOKS}</span>
      <LeaveButton variant="text" />
    </aside>
  )

/** Who locks the sample to see it as chair or collector must get in again, or out. */
export const SampleSignInNote = () =>
  useAnswer('sample', 'isOpen') && (
    <NoticeCard tone="warning" action={<LeaveButton variant="outlined" />}>
      {`${WHOSE_BOOKS}\nPIN semua pengurus contoh: ${buildSettings.samplePin}`}
    </NoticeCard>
  )

function LeaveButton({ variant }: { variant: 'text' | 'outlined' }) {
  const leave = useAction('sample', 'leave')
  return (
    <Button variant={variant} busy={leave.busy} onClick={() => leave()} testId="vivov-sample-exit">
      Keluar & hapus contoh
    </Button>
  )
}
