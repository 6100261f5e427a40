import ErrorOutlineIcon from '@mui/icons-material/ErrorOutlineOutlined'
import InfoOutlinedIcon from '@mui/icons-material/InfoOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useQueryErrorResetBoundary } from '@tanstack/react-query'
import { Component, type ReactNode, startTransition } from 'react'
import { AppError } from '../shared/errors'
import { isLoadFailure } from './fault-record'
import { errorMessageText, reportOf } from './messages/messages'
import { useLayerPlace } from './stack/layer-place'

type FaultState = { fault?: { error: unknown } }

/** Keeps a fault inside its page: the others stay as they are. React's root records what was thrown. */
export class FaultBoundary extends Component<{ children: ReactNode }, FaultState> {
  override state: FaultState = {}

  static getDerivedStateFromError(error: unknown): FaultState {
    return { fault: { error } }
  }

  private readonly retry = () => startTransition(() => this.setState({ fault: undefined }))

  override render() {
    const { fault } = this.state
    return fault ? <FaultPage error={fault.error} onRetry={this.retry} /> : this.props.children
  }
}

function FaultPage({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  const { isFirst, back } = useLayerPlace()
  const { reset: askAgain } = useQueryErrorResetBoundary()
  const report = reportOf(error)
  const refused = error instanceof AppError // the group's rules say no: nothing is broken
  const Icon = refused ? InfoOutlinedIcon : ErrorOutlineIcon
  const retry = () => {
    if (isLoadFailure(error)) return location.reload()
    askAgain()
    onRetry()
  }
  return (
    <Box
      component="main"
      sx={{
        height: '100%',
        overflowY: 'auto',
        bgcolor: 'background.default',
        display: 'flex',
        flexDirection: 'column',
        alignItems: 'center',
        justifyContent: 'center',
        gap: 2,
        p: 4,
        textAlign: 'center',
      }}
    >
      <Icon color={refused ? 'primary' : 'error'} sx={{ fontSize: 56 }} />
      <Typography variant="h6" component="h1" tabIndex={-1} sx={{ outline: 'none' }}>
        {refused ? 'Halaman ini tidak bisa dibuka' : 'Ada yang tidak beres'}
      </Typography>
      <Typography color="text.secondary" sx={{ maxWidth: 440, overflowWrap: 'anywhere' }}>
        {errorMessageText(error)}
      </Typography>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 1, mt: 1 }}>
        {!isFirst && (
          <Button variant="outlined" onClick={back}>
            Kembali
          </Button>
        )}
        <Button variant="contained" onClick={retry}>
          Coba lagi
        </Button>
      </Box>
      {report && <Button onClick={report}>Laporkan</Button>}
    </Box>
  )
}
