/*
 * Small pieces for import screens: a line of a guide, a button that builds and shares a file, a
 * refusal and a box with a count. The only state is that of the file button's task.
 */
import CheckIcon from 'icon:check'
import type { ReactElement, ReactNode } from 'react'
import { Button, type ButtonProps } from '../../../page/buttons/button'
import { useTask } from '../../../page/feedback'
import { Text } from '../../../page/layout/text'
import { shareFile } from '../../../page/sharing'
import type { NamedFile } from '../../named-file'
import styles from './parts.module.css'

/** A line of a guide behind its sign or number. */
export const GuideLine = ({
  sign = <CheckIcon />,
  children,
}: {
  /**
   * A number marks the line as numbered for the styles; without a sign the check icon stands
   * there.
   */
  sign?: ReactElement | number
  children: ReactNode
}) => (
  <div className={styles.line}>
    <span data-numbered={typeof sign === 'number'}>{sign}</span>
    <div>{children}</div>
  </div>
)

interface FileButtonProps extends Omit<ButtonProps, 'onClick' | 'busy'> {
  build: () => Promise<NamedFile>
  subject: string
}

/** Has a file built and hands it to the person. */
export function FileButton({ build, subject, ...button }: FileButtonProps) {
  // Building starts with the click, not on rendering, and one task spans both building and
  // sharing. The props that the button sets itself come after the caller's, so they win.
  const download = useTask(async () => shareFile(await build(), subject))
  return <Button {...button} busy={download.busy} onClick={download} />
}

export const NoAccess = () => <Text tone="error">Anda belum punya akses untuk mengimpor data ini.</Text>

interface ImportStatBoxProps {
  label: string
  count: number
  tone?: 'success' | 'info' | 'error'
  testId: string
}

export const ImportStatBox = ({ label, count, tone, testId }: ImportStatBoxProps) => (
  <div className={styles.stat} data-tone={tone} data-testid={testId}>
    <strong>{count}</strong>
    {label}
  </div>
)
