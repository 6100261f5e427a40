/*
 * Keeps an owner company until the e-mail address is confirmed. Two local hooks carry the screen:
 * one sends 'refresh' at a tap or when the page becomes visible and closes the screen on a true
 * answer, the other blocks resending for a while. Sending a new link and changing the address both
 * restart that wait. Without an account there is only a request to sign in first.
 */
import ChatIcon from '@mui/icons-material/ChatOutlined'
import EmailIcon from '@mui/icons-material/MailOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import Typography from '@mui/material/Typography'
import { useEffect, useEffectEvent, useState } from 'react'
import { useAction, useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { openAddress } from '../../../page/sharing'
import { type Close, push } from '../../../page/stack/stack'
import { AppIdentity } from '../../../shared/identity'
import { ChangeOwnerEmailDialog } from './change-email-dialog'

const title = 'Buka e-mail Anda'

/** Waits for the owner to open the link that was sent, and helps when it doesn't arrive. */
export function OwnerEmailConfirmScreen({ close }: { close: Close<void> }) {
  const account = useAnswer('ownerAccount', 'account')
  // 60,000 ms is the minute that the resend button names in its label, so the two have to change
  // together.
  const [isCoolingDown, startCoolDown] = useCoolDown(60_000)
  const [isChecking, check] = useConfirmationCheck(close)
  // The answer only selects the message. `startCoolDown` takes no argument, so the wait begins
  // anew for a link that wasn't sent, too.
  const resend = useAction('ownerAccount', 'resendConfirmation', {
    done: wasSent =>
      wasSent
        ? 'Tautan baru sudah dikirim.'
        : 'E-mail belum terkirim, coba lagi nanti atau minta bantuan lewat WhatsApp.',
    then: startCoolDown,
  })
  const changeEmail = async () => {
    // The dialog's result is awaited, and only `true` restarts the wait; closing it without a
    // value leaves the present one running.
    if (await push<true>(close => <ChangeOwnerEmailDialog close={close} />)) startCoolDown()
  }

  // Has to stay below the hooks, because React needs the same hooks in the same order at each
  // rendering. Past this point the account is known to be there.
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
        <Typography variant="h6" component="div" sx={{ overflowWrap: 'anywhere' }} data-testid="wait-email">
          {account.email ?? '-'}
        </Typography>
      </div>
      <Button variant="contained" startIcon={<EmailIcon />} onClick={openMail} data-testid="wait-open-mail">
        Buka Gmail
      </Button>
      <Button variant="outlined" disabled={isChecking} onClick={check} data-testid="wait-check">
        {isChecking ? 'Memeriksa…' : 'Saya sudah membuka tautannya'}
      </Button>
      <Divider />
      <Typography>Belum masuk? Cek folder Spam.</Typography>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        <Button disabled={isCoolingDown} onClick={() => resend()} data-testid="wait-resend">
          {isCoolingDown ? 'Kirim ulang (1 menit)' : 'Kirim ulang'}
        </Button>
        <Button onClick={changeEmail} data-testid="wait-change-email">
          Ganti e-mail
        </Button>
      </Box>
      <Button
        startIcon={<ChatIcon />}
        onClick={() => openAddress(account.helpLink, 'WhatsApp tidak bisa dibuka')}
        sx={{ alignSelf: 'flex-start' }}
        data-testid="wait-help"
      >
        Minta bantuan lewat WhatsApp
      </Button>
      <Typography variant="body2" color="textSecondary">
        {AppIdentity.current.displayName} tetap bisa dipakai seperti biasa.
      </Typography>
    </PageFrame>
  )
}

const openMail = () =>
  openAddress('https://mail.google.com/', 'Buka aplikasi e-mail di HP ini, lalu ketuk tautan dari Lumeka.')

/** Asks the server at a tap and, without a word unless it is good news, whenever the program comes back into view. */
function useConfirmationCheck(close: Close<void>) {
  const confirmed = 'E-mail terkonfirmasi.'
  // Shared by both checks, so a confirmation closes the screen whichever of them found it; a false
  // answer leaves it open.
  const then = (isConfirmed: boolean) => {
    if (isConfirmed) close()
  }
  const check = useAction('ownerAccount', 'refresh', {
    done: isConfirmed =>
      isConfirmed ? confirmed : 'E-mail belum dikonfirmasi. Buka tautan di e-mail, lalu kembali ke sini.',
    then,
  })
  // Asks the same as `check` but gives no message for an unconfirmed address, because it runs
  // without a tap and could otherwise repeat itself at each return to the page.
  const checkQuietly = useAction('ownerAccount', 'refresh', {
    done: isConfirmed => (isConfirmed ? confirmed : undefined),
    then,
    failed: () => true,
  })
  // Either check counts: the button is disabled during both, and coming back into view starts no
  // second request while one is under way.
  const isChecking = check.busy || checkQuietly.busy
  // An effect event sees the latest `isChecking` although the listener is registered just once; a
  // plain closure would keep the value of the first rendering. The browser also fires this event
  // when the page is hidden, hence the test for 'visible'.
  const lookAgain = useEffectEvent(() => {
    if (document.visibilityState === 'visible' && !isChecking) checkQuietly()
  })
  useEffect(() => {
    document.addEventListener('visibilitychange', lookAgain)
    return () => document.removeEventListener('visibilitychange', lookAgain)
  }, [])
  return [isChecking, () => check()] as const
}

/** Holds from the start, and again from each call of the second value. */
function useCoolDown(durationMs: number) {
  // `Date.now` is passed without being called, so React runs it once, at the first rendering.
  // Undefined stands for no wait.
  const [startedAt, setStartedAt] = useState<number | undefined>(Date.now)
  // A new start changes `startedAt`, which clears the old timer and sets a full one: restarted
  // after 40 seconds, a wait of 60 ends 100 seconds after the first start. A plain flag that was
  // already true wouldn't change and so wouldn't restart the effect.
  useEffect(() => {
    if (startedAt === undefined) return
    const timer = setTimeout(() => setStartedAt(undefined), durationMs)
    return () => clearTimeout(timer)
  }, [startedAt, durationMs])
  return [startedAt !== undefined, () => setStartedAt(Date.now())] as const
}
