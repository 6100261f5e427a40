/*
 * Takes the PIN of one picked officer and signs that officer in. The pad collects the digits and
 * hands them over in one piece, and the action's busy flag holds back both the pad and the button
 * for picking somebody else. The officer is looked up by username in the current answer at each
 * rendering, so the page notices when that person is no longer listed.
 */
import { useEffect } from 'react'
import { Button } from '../../page/buttons/button'
import { useAction, useAnswer } from '../../page/door'
import { Heading, Text } from '../../page/layout/text'
import { MessagePlace } from '../../page/messages/message-bar'
import { askForPushPermission } from '../../page/push'
import { RowBadge } from '../../page/rows/list-row'
import type { Close } from '../../page/stack/stack'
import { initialOf } from '../../shared/text'
import styles from './pin-entry-page.module.css'
import { PinPad } from './pin-pad'

interface PinEntryPageProps {
  username: string
  close: Close<void>
}

/** The officer who was picked types the PIN. Once it is right, the home takes the place of all this. */
export function PinEntryPage({ username, close }: PinEntryPageProps) {
  const officer = useAnswer('access', 'signInPage').officers.find(other => other.username === username)
  const wantsPush = useAnswer('support', 'wantsPush')
  const signIn = useAction('access', 'signIn')
  const submitStaffSignIn = (pin: string) => {
    // Comes first and isn't awaited, so the sign-in doesn't wait for the answer about
    // notifications.
    if (wantsPush) askForPushPermission() // browsers ask only within a tap
    return signIn(username, pin)
  }
  // The effect depends on this flag and not on the officer, so a fresh object for the same person
  // doesn't run it again.
  const isGone = !officer
  useEffect(() => {
    if (isGone) close() // switched off meanwhile, on another phone
  }, [isGone, close])
  // Draws nothing until the effect has closed the page; closing belongs in the effect, as
  // rendering must not change other state.
  if (!officer) return null
  return (
    <div className={styles.page} data-page="">
      <div className={styles.halves}>
        <div className={styles.officer}>
          <RowBadge>{initialOf(officer.name)}</RowBadge>
          <div>
            <Heading level={1}>{officer.name}</Heading>
            <Text tone="muted">Masukkan PIN</Text>
          </div>
          <Button variant="text" onClick={() => close()} disabled={signIn.busy}>
            Ganti
          </Button>
        </div>
        <MessagePlace />
        <PinPad busy={signIn.busy} onSubmit={submitStaffSignIn} />
      </div>
    </div>
  )
}
