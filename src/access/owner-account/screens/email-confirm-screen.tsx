/*
 * Shows where the confirmation link was sent and finds out whether it has been opened. Both the
 * button and the return to the app run the same refresh, and a confirmed answer closes the screen.
 * Resending is paused for a minute at a time, beginning when the screen opens. Changing the
 * address happens in a dialog on top and starts the pause again.
 */
import ChatIcon from 'icon:chat'
import EmailIcon from 'icon:mail'
import { useEffect, useEffectEvent, useState } from 'react'
import { Button } from '../../../page/buttons/button'
import { useAction, useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { Divider, Inline } from '../../../page/layout/stacks'
import { Heading, Note, Text } from '../../../page/layout/text'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { openAddress } from '../../../page/sharing'
import { type Close, push } from '../../../page/stack/stack'
import { AppIdentity } from '../../../shared/identity'
import { ChangeOwnerEmailDialog } from './change-email-dialog'

const title = 'Buka e-mail Anda'

/** Waits for the owner to open the link that was sent, and helps when it doesn't arrive. */
export function OwnerEmailConfirmScreen({ close }: { close: Close<void> }) {
  const account = useAnswer('ownerAccount', 'account')
  // 60,000 ms is the one minute named on the button. It holds from the first render, as a link has
  // just been sent when someone arrives from registering.
  const [isCoolingDown, startCoolDown] = useCoolDown(60_000)
  const [isChecking, check] = useConfirmationCheck(close)
  // The pause starts after any answered request, even one saying that the e-mail wasn't sent; a
  // failed call leaves the button usable.
  const resend = useAction('ownerAccount', 'resendConfirmation', {
    done: wasSent =>
      wasSent
        ? 'Tautan baru sudah dikirim.'
        : 'E-mail belum terkirim, coba lagi nanti atau minta bantuan lewat WhatsApp.',
    then: startCoolDown,
  })
  const changeEmail = async () => {
    // A cancelled dialog doesn't give `true`, so it leaves the pause as it was.
    if (await push<true>(close => <ChangeOwnerEmailDialog close={close} />)) startCoolDown()
  }

  // Stands after all the hooks, whose order must not change when the account appears or goes.
  if (!account)
    return (
      <PageFrame title={title}>
        <EmptyStateText text="Masuk ke akun pemilik dulu." />
      </PageFrame>
    )
  return (
    <PageFrame title={title} maxWidth={520}>
      <div>
        Kami kirim tautan ke
        <Heading testId="wait-email">{account.email ?? '-'}</Heading>
      </div>
      <Button variant="filled" icon={<EmailIcon />} onClick={openMail} testId="wait-open-mail">
        Buka Gmail
      </Button>
      <Button disabled={isChecking} onClick={check} testId="wait-check">
        {isChecking ? 'Memeriksa…' : 'Saya sudah membuka tautannya'}
      </Button>
      <Divider />
      <Text>Belum masuk? Cek folder Spam.</Text>
      <Inline>
        <Button variant="text" disabled={isCoolingDown} onClick={() => resend()} testId="wait-resend">
          {isCoolingDown ? 'Kirim ulang (1 menit)' : 'Kirim ulang'}
        </Button>
        <Button variant="text" onClick={changeEmail} testId="wait-change-email">
          Ganti e-mail
        </Button>
      </Inline>
      {account.helpLink && (
        <Button
          variant="text"
          icon={<ChatIcon />}
          onClick={() => openAddress(account.helpLink, 'WhatsApp tidak bisa dibuka')}
          testId="wait-help"
        >
          Minta bantuan lewat WhatsApp
        </Button>
      )}
      <Note>{AppIdentity.current.displayName} tetap bisa dipakai seperti biasa.</Note>
    </PageFrame>
  )
}

const openMail = () =>
  openAddress('https://mail.google.com/', 'Buka aplikasi e-mail di HP ini, lalu ketuk tautan dari Lumeka.')

/** Asks the server at a tap and, without a word unless it is good news, whenever the program comes back into view. */
function useConfirmationCheck(close: Close<void>) {
  const confirmed = 'E-mail terkonfirmasi.'
  // Shared by both checks; an unconfirmed answer leaves the screen open.
  const then = (isConfirmed: boolean) => {
    if (isConfirmed) close()
  }
  const check = useAction('ownerAccount', 'refresh', {
    done: isConfirmed =>
      isConfirmed ? confirmed : 'E-mail belum dikonfirmasi. Buka tautan di e-mail, lalu kembali ke sini.',
    then,
  })
  // The same request as `check`, but silent on an unconfirmed address and on failure, since coming
  // back to the app isn't a question.
  const checkQuietly = useAction('ownerAccount', 'refresh', {
    done: isConfirmed => (isConfirmed ? confirmed : undefined),
    then,
    failed: () => true,
  })
  // Counts both checks, so the button is also disabled during a quiet one.
  const isChecking = check.busy || checkQuietly.busy
  // Always sees the current `isChecking`, although the listener is added only once.
  const lookAgain = useEffectEvent(() => {
    // The event fires on leaving as well, hence the test for `visible`; a check already running is
    // not doubled.
    if (document.visibilityState === 'visible' && !isChecking) checkQuietly()
  })
  useEffect(() => {
    document.addEventListener('visibilitychange', lookAgain)
    return () => document.removeEventListener('visibilitychange', lookAgain)
  }, [])
  // The wrapper keeps the click event from being passed on as an argument of the refresh.
  return [isChecking, () => check()] as const
}

/** Holds from the start, and again from each call of the second value. */
function useCoolDown(durationMs: number) {
  // `Date.now` is handed over uncalled, so React calls it once for the first state and the pause
  // begins at mounting.
  const [startedAt, setStartedAt] = useState<number | undefined>(Date.now)
  useEffect(() => {
    if (startedAt === undefined) return
    const timer = setTimeout(() => setStartedAt(undefined), durationMs)
    // Clears the earlier timer when the pause restarts or the screen goes: a restart after 40
    // seconds ends at 100, not at 60.
    return () => clearTimeout(timer)
  }, [startedAt, durationMs])
  // Stores a time rather than `true`, because an unchanged state would not run the effect again
  // and the old timer would go on.
  return [startedAt !== undefined, () => setStartedAt(Date.now())] as const
}
