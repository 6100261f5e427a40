import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { keyframes } from '@mui/material/styles'
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { showTechnicalDetail } from '../dialogs/dialogs'
import { useSwipeAway } from '../swipe-away'
import type { Message } from './message-queue'
import { endMessage, useCurrentMessage } from './messages'

/** Shows the messages, one at a time, above whatever must stay at hand at the lower edge. */
export function MessageBar() {
  const message = useCurrentMessage()
  const place = useRef<HTMLDivElement>(null)
  useFreePlace(place, message)
  return (
    <Box
      ref={place}
      aria-live={message?.kind === 'error' ? 'assertive' : 'polite'}
      sx={{ position: 'fixed', inset: 'auto 0 0', px: 2, pb: 2, pointerEvents: 'none', zIndex: 'snackbar' }}
    >
      {message && <Bar key={message.text} message={message} />}
    </Box>
  )
}

const rise = keyframes`from { opacity: 0; transform: translateY(16px) }`
const runOut = keyframes`to { transform: scaleX(0) }`

function Bar({ message }: { message: Message }) {
  const isError = message.kind === 'error'
  const swipeAway = useSwipeAway(() => endMessage(message, 'elapsed'))
  return (
    <Box
      {...swipeAway}
      data-testid={message.testId && `${message.testId}-bar`}
      sx={{
        position: 'relative',
        overflow: 'hidden',
        display: 'flex',
        flexWrap: 'wrap',
        alignItems: 'center',
        justifyContent: 'flex-end',
        maxWidth: 560,
        minHeight: 56,
        mx: 'auto',
        pl: 2.5,
        pr: 1,
        borderRadius: 3,
        boxShadow: 4,
        pointerEvents: 'auto',
        bgcolor: isError ? 'error.main' : 'text.primary',
        color: isError ? 'error.contrastText' : 'background.paper',
        animation: `${rise} 160ms ease-out`,
      }}
    >
      <Box sx={{ flex: '1 1 160px', py: 1.5, pr: 1, overflowWrap: 'anywhere' }}>{message.text}</Box>
      <BarAction message={message} />
      {message.kind === 'undo' && (
        <Box
          sx={{
            position: 'absolute',
            inset: 'auto 0 0',
            height: 4,
            bgcolor: 'currentcolor',
            opacity: 0.6,
            transformOrigin: 'left',
            animation: `${runOut} ${message.seconds}s linear forwards`,
          }}
        />
      )}
    </Box>
  )
}

function BarAction({ message }: { message: Message }) {
  const { kind, text, detail, report, testId } = message
  if (kind === 'undo')
    return (
      <div>
        <Button color="inherit" onClick={() => endMessage(message, 'undone')} data-testid={testId}>
          Urungkan
        </Button>
        <Button
          color="inherit"
          onClick={() => endMessage(message, 'elapsed')}
          data-testid={testId && `${testId}-skip`}
        >
          Simpan sekarang
        </Button>
      </div>
    )
  const act = detail ? () => void showTechnicalDetail(text, detail) : report
  if (!act) return null
  const take = () => {
    endMessage(message, 'elapsed')
    act()
  }
  return (
    <Button color="inherit" onClick={take} data-testid={testId}>
      {detail ? 'Detail teknis' : 'Laporkan'}
    </Button>
  )
}

/** Moves the bar away from main action, floating button or PIN pad, also when they change while it is up. */
function useFreePlace(place: RefObject<HTMLElement | null>, message: Message | undefined) {
  useLayoutEffect(() => {
    if (!message) return
    const move = () => {
      const element = place.current
      if (element) Object.assign(element.style, freePlace(element.offsetHeight))
    }
    move()
    const watching = setInterval(move, 200)
    return () => clearInterval(watching)
  }, [place, message])
}

/** Where something of this height covers nothing that must stay in view: above it, or beside what fills a half. */
function freePlace(height: number) {
  const kept = [...document.querySelectorAll('[data-keep-in-view]')]
    .filter(element => !element.closest('[inert]'))
    .map(element => element.getBoundingClientRect())
    .sort((one, other) => other.bottom - one.bottom)
  let bottom = window.innerHeight
  let right = window.innerWidth
  for (const area of kept) {
    if (area.top >= bottom || area.bottom <= bottom - height) continue
    if (area.top >= height) bottom = area.top
    else if (area.left > window.innerWidth / 3) right = area.left
  }
  return { bottom: `${window.innerHeight - bottom}px`, right: `${window.innerWidth - right}px` }
}
