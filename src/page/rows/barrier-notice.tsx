import { type Barrier, barrierTexts } from '../../shared/barriers'
import { Button } from '../buttons/button'
import { NoticeCard } from './notice-card'

interface BarrierNoticeProps {
  barrier: Barrier
  /** What it means on this page. */
  title?: string
  /** For what happens in vain unless it is read. */
  urgent?: boolean
  /** Opens the page that switches synchronisation on. */
  onSwitchOn?: () => void
  /** In place of the general reason. */
  children?: string
  testId?: string
}

/** Says why something here reaches nobody beyond this phone, and what can be done about it. */
export function BarrierNotice({ barrier, title, urgent, onSwitchOn, children, testId }: BarrierNoticeProps) {
  const { kind, canSwitchOn } = barrier
  return (
    <NoticeCard
      tone={urgent ? 'warning' : 'info'}
      title={title}
      testId={testId}
      action={
        canSwitchOn &&
        onSwitchOn && (
          <Button onClick={onSwitchOn} testId="barrier-sync">
            Buka Sinkronisasi
          </Button>
        )
      }
    >
      {children ?? barrierTexts[kind]}
      {kind === 'SYNC_OFF' && !canSwitchOn && ' Pemilik atau admin bisa menyalakannya.'}
    </NoticeCard>
  )
}
