/*
 * Catches what is thrown while the pages inside are drawn and shows a fault page in their place,
 * with the ways out that suit the error. The fault is held in the boundary's state. A retry, by
 * button or by a new `tryAgainAt`, drops failed answers first and then draws the children again.
 */
import ErrorIcon from 'icon:error'
import InfoIcon from 'icon:info'
import { Component, type ReactNode, startTransition } from 'react'
import { AppError, errorMessageText } from '../shared/errors'
import { Button } from './buttons/button'
import { answers } from './door'
import { isLoadFailure } from './fault-record'
import { Emblem, Inline } from './layout/stacks'
import { Heading, Text } from './layout/text'
import { reportOf } from './messages/messages'
import { useLayerPlace } from './stack/layer-place'
import { BarePage } from './stop-page'

interface FaultBoundaryProps {
  /** With each new value it tries again by itself: what was refused may be allowed by now. */
  tryAgainAt?: number
  children: ReactNode
}

/**
 * The error is wrapped in an object so that even a thrown `null` or `undefined` counts as a fault.
 */
type FaultState = { fault?: { error: unknown } }

/** Keeps a fault inside its page: the others stay as they are. React's root records what was thrown. */
export class FaultBoundary extends Component<FaultBoundaryProps, FaultState> {
  override state: FaultState = {}

  static getDerivedStateFromError(error: unknown): FaultState {
    return { fault: { error } }
  }

  /**
   * Compares with the value before, so a retry that fails again doesn't set off another until the
   * value changes once more.
   */
  override componentDidUpdate({ tryAgainAt }: FaultBoundaryProps) {
    if (this.state.fault && tryAgainAt !== this.props.tryAgainAt) this.retry()
  }

  private readonly retry = () => {
    // With its page gone from the screen, the failed question is inactive. Left in the cache, its
    // error would be thrown again at once instead of the question being asked anew.
    answers.removeQueries({ type: 'inactive', predicate: ({ state }) => state.status === 'error' })
    // As a transition, so that the fault page can stay in view while the children wait for their
    // answers.
    startTransition(() => this.setState({ fault: undefined }))
  }

  override render() {
    const { fault } = this.state
    return fault ? <FaultPage error={fault.error} onRetry={this.retry} /> : this.props.children
  }
}

function FaultPage({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  const { isFirst, back } = useLayerPlace()

  const report = reportOf(error)
  const refused = error instanceof AppError // the group's rules say no: nothing is broken
  // Drawing the children again isn't enough for these, so the button loads the whole page anew.
  const needsNewStart = isLoadFailure(error) || (refused && error.code === 'STORAGE_FAILED')
  // `!refused` must come first, as only an AppError is known to have a code. A TypeError may be
  // retried, and so may SERVER_UNREACHABLE, but a refusal such as UNAUTHENTICATED gets no retry
  // button.
  const mayPass = !refused || needsNewStart || error.code === 'SERVER_UNREACHABLE'
  return (
    <BarePage testId="fault-page">
      <Emblem icon={refused ? <InfoIcon /> : <ErrorIcon />} tone={refused ? 'info' : 'error'} />
      <Heading level={1}>{refused ? 'Halaman ini tidak bisa dibuka' : 'Ada yang tidak beres'}</Heading>
      <Text tone="muted">{errorMessageText(error)}</Text>
      <Inline>
        {!isFirst && <Button onClick={back}>Kembali</Button>}
        {mayPass && (
          <Button variant="filled" onClick={needsNewStart ? () => location.reload() : onRetry}>
            Coba lagi
          </Button>
        )}
      </Inline>
      {report && (
        <Button variant="text" onClick={report}>
          Laporkan
        </Button>
      )}
    </BarePage>
  )
}
