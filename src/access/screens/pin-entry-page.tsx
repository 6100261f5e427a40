import Avatar from '@mui/material/Avatar'
import Button from '@mui/material/Button'
import { styled } from '@mui/material/styles'
import Typography from '@mui/material/Typography'
import { useEffect } from 'react'
import { useAction, useAnswer } from '../../page/door'
import type { Close } from '../../page/stack/stack'
import { initialOf } from '../../shared/text'
import { PinPad } from './pin-pad'

interface PinEntryPageProps {
  username: string
  close: Close<void>
}

/** The officer who was picked types the PIN. Once it is right, the home takes the place of all this. */
export function PinEntryPage({ username, close }: PinEntryPageProps) {
  const officer = useAnswer('access', 'signInPage').officers.find(other => other.username === username)
  const signIn = useAction('access', 'signIn')
  const isGone = !officer
  useEffect(() => {
    if (isGone) close() // switched off meanwhile, on another phone
  }, [isGone, close])
  if (!officer) return null
  return (
    <Page data-page="">
      <Halves>
        <Officer>
          <Initial>{initialOf(officer.name)}</Initial>
          <div>
            <Typography variant="h6" component="h1" tabIndex={-1} sx={{ outline: 'none' }}>
              {officer.name}
            </Typography>
            <Typography color="textSecondary">Masukkan PIN</Typography>
          </div>
          <Button onClick={() => close()} disabled={signIn.busy}>
            Ganti
          </Button>
        </Officer>
        <PinPad busy={signIn.busy} onSubmit={pin => signIn(username, pin)} />
      </Halves>
    </Page>
  )
}

const sideways = '@media (max-height: 639px) and (orientation: landscape)'

const Page = styled('div')(({ theme }) => ({
  height: '100%',
  overflowY: 'auto',
  containerType: 'size',
  backgroundColor: theme.vars!.palette.background.default,
  color: theme.vars!.palette.text.primary,
}))

/** Officer above, keys below, where the thumb is; side by side on a phone held sideways. */
const Halves = styled('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'space-between',
  gap: 16,
  boxSizing: 'border-box',
  minHeight: '100%',
  maxWidth: 760,
  margin: '0 auto',
  padding: 16,
  '& > *': { width: '100%' },
  '& > :last-child': { maxWidth: 420 },
  [sideways]: {
    // What four rows of keys leave for each: their margins, the dots and the page's own margin taken off.
    '--key-height': 'clamp(40px, (100cqh - 72px) / 4 - 12px, 64px)',
    flexDirection: 'row',
    '& > :last-child': { maxWidth: 360 },
  },
})

const Officer = styled('div')({
  display: 'flex',
  alignItems: 'center',
  gap: 12,
  maxWidth: 480,
  '& > div:nth-of-type(2)': { flex: 1, minWidth: 0, overflowWrap: 'break-word' },
  [sideways]: { flexDirection: 'column', textAlign: 'center', '& > div:nth-of-type(2)': { flex: 'none' } },
})

const Initial = styled(Avatar)(({ theme }) => ({
  width: 48,
  height: 48,
  backgroundColor: theme.vars!.palette.primary.container,
  color: theme.vars!.palette.primary.onContainer,
  fontWeight: 600,
  [sideways]: { width: 64, height: 64, fontSize: 28 },
}))
