import type { ReactElement, ReactNode } from 'react'
import { Button, type ButtonProps } from '../buttons/button'
import { SavingButton } from '../buttons/saving-button'
import styles from './frame.module.css'

export const BottomArea = ({ maxWidth, children }: { maxWidth?: number; children: ReactNode }) => (
  <div className={styles.bottom}>
    <div className={styles.column} style={{ maxWidth }}>
      {children}
    </div>
  </div>
)

/** The one thing that a page or dialog is for: `<PageFrame bottom={<MainAction …>Simpan</MainAction>}>`. */
export const MainAction = (props: Omit<ButtonProps, 'variant'>) => (
  <SavingButton {...props} variant="filled" />
)

interface FloatingButtonProps {
  icon: ReactElement
  label: string
  onClick: () => void
  testId?: string
}

/** Adds something to the list behind it. */
export const FloatingButton = ({ label, ...button }: FloatingButtonProps) => (
  <Button {...button} variant="filled">
    {label}
  </Button>
)
