import RefreshIcon from '@mui/icons-material/Refresh'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import { type RefObject, useEffect, useRef, useState } from 'react'

const pullPx = 72
const restPx = 40

interface PullToRefreshProps {
  scroller: RefObject<HTMLElement | null>
  onRefresh: () => unknown
}

/** The turning circle that follows the finger when a list is pulled down at its upper edge. */
export function PullToRefresh({ scroller, onRefresh }: PullToRefreshProps) {
  const [pulled, setPulled] = useState(0)
  const [busy, setBusy] = useState(false)
  const refresh = useRef(onRefresh)
  useEffect(() => {
    refresh.current = onRefresh
  })

  useEffect(() => {
    const element = scroller.current
    if (!element) return
    let startY: number | undefined
    let distance = 0
    const start = (event: TouchEvent) => {
      startY = element.scrollTop <= 0 && event.touches.length === 1 ? event.touches[0]!.clientY : undefined
    }
    const move = (event: TouchEvent) => {
      if (startY === undefined) return
      if (element.scrollTop > 0) startY = undefined
      distance = startY === undefined ? 0 : Math.max(0, (event.touches[0]!.clientY - startY) / 2)
      setPulled(Math.min(distance, pullPx * 1.3))
    }
    const release = async () => {
      const far = distance >= pullPx
      startY = undefined
      distance = 0
      setPulled(0)
      if (!far) return
      setBusy(true)
      try {
        await refresh.current()
      } finally {
        setBusy(false)
      }
    }
    const cancel = () => {
      distance = 0
      void release()
    }
    const passive = { passive: true }
    element.addEventListener('touchstart', start, passive)
    element.addEventListener('touchmove', move, passive)
    element.addEventListener('touchend', release)
    element.addEventListener('touchcancel', cancel)
    return () => {
      element.removeEventListener('touchstart', start)
      element.removeEventListener('touchmove', move)
      element.removeEventListener('touchend', release)
      element.removeEventListener('touchcancel', cancel)
    }
  }, [scroller])

  if (!busy && pulled === 0) return null
  return (
    <Box
      role={busy ? 'status' : undefined}
      aria-label={busy ? 'Memuat ulang' : undefined}
      style={{ transform: `translate(-50%, ${busy ? restPx : pulled}px)` }}
      sx={{
        position: 'absolute',
        zIndex: 2,
        top: -40,
        left: '50%',
        width: 40,
        height: 40,
        borderRadius: '50%',
        display: 'grid',
        placeItems: 'center',
        bgcolor: 'background.paper',
        color: pulled >= pullPx || busy ? 'primary.main' : 'text.disabled',
        boxShadow: 2,
      }}
    >
      {busy ? (
        <CircularProgress size={22} thickness={5} />
      ) : (
        <RefreshIcon style={{ transform: `rotate(${pulled * 3}deg)` }} />
      )}
    </Box>
  )
}

/** Refreshes the page for those who have no touch screen to pull on. */
export function RefreshButton({ onRefresh }: { onRefresh: () => unknown }) {
  return (
    <IconButton
      onClick={() => onRefresh()}
      color="inherit"
      aria-label="Muat ulang"
      title="Muat ulang"
      sx={{ '@media not (any-pointer: fine)': { display: 'none' } }}
    >
      <RefreshIcon />
    </IconButton>
  )
}
