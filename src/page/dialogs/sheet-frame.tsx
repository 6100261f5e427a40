import CloseIcon from 'icon:close'
import type { ReactNode } from 'react'
import { IconButton } from '../buttons/button'
import { BottomArea } from '../frame/bottom-areas'
import { Beside } from '../layout/stacks'
import { Heading, Note } from '../layout/text'
import styles from './dialogs.module.css'
import { Modal } from './modal'

interface SheetFrameProps {
  title: string
  subtitle?: string
  onClose: () => void
  /** Takes nearly the whole height, so that it doesn't jump while a search shortens its list. */
  tall?: boolean
  /** Stays in view above what scrolls: a search field. */
  top?: ReactNode
  /** Stays in view below what scrolls: `<MainAction>`. */
  bottom?: ReactNode
  testId?: string
  children: ReactNode
}

/** A sheet that rises from the lower edge, where the thumb is. */
export function SheetFrame({
  title,
  subtitle,
  onClose,
  tall,
  top,
  bottom,
  testId,
  children,
}: SheetFrameProps) {
  return (
    <Modal kind={tall ? 'tall' : 'sheet'} label={title} onLeave={onClose} testId={testId}>
      <div className={styles.sheetTitle}>
        <Beside end={<IconButton icon={<CloseIcon />} label="Tutup" onClick={onClose} />}>
          <Heading>{title}</Heading>
          {subtitle && <Note>{subtitle}</Note>}
        </Beside>
      </div>
      {top && <div className={styles.sheetTop}>{top}</div>}
      <div className={styles.sheetScroller} data-scroll-area="">
        <div>{children}</div>
      </div>
      {bottom && <BottomArea>{bottom}</BottomArea>}
    </Modal>
  )
}
