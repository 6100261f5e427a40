import type { Progress } from '../../app/messages'
import { formatGroupedInt } from '../../shared/money'
import { Stack } from '../layout/stacks'
import { Heading } from '../layout/text'
import { ProgressBar } from '../rows/progress-bar'
import styles from './dialogs.module.css'

function showAboveAll(dialog: HTMLDialogElement) {
  dialog.showModal()
  return () => dialog.close() // gives the focus back
}

/** Shows how far long work has come. It can't be left: what runs is one transaction, done whole or not at all. */
export function LongWork({ progress }: { progress?: Progress }) {
  if (!progress) return null
  const { done, total } = progress
  return (
    <dialog
      ref={showAboveAll}
      className={styles.longWork}
      aria-label="Sedang dikerjakan"
      onCancel={event => event.preventDefault()}
    >
      <Stack>
        <Heading>Sedang dikerjakan…</Heading>
        <ProgressBar
          done={done}
          total={total}
          label={`${formatGroupedInt(done)} dari ${formatGroupedInt(total)}. Biarkan aplikasi terbuka.`}
        />
      </Stack>
    </dialog>
  )
}
