import CloseIcon from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Drawer from '@mui/material/Drawer'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { type ReactNode, useId } from 'react'
import { BottomArea, keepInView } from '../frame/bottom-areas'
import { useModalPlace } from './dialog-frame'

const sheetWidth = 600

interface SheetFrameProps {
  title: string
  subtitle?: string
  onClose: () => void
  /** Takes nearly the whole height, so that it doesn't jump while a search shortens its list. */
  tall?: boolean
  /** Stays in view above what scrolls: a search field. */
  top?: ReactNode
  /** Stays in view below what scrolls: `<MainAction>`. */
  bottom?: ReactNode
  testId?: string
  children: ReactNode
}

/** A sheet that rises from the lower edge, where the thumb is. */
export function SheetFrame({
  title,
  subtitle,
  onClose,
  tall,
  top,
  bottom,
  testId,
  children,
}: SheetFrameProps) {
  const titleId = useId()
  return (
    <Drawer
      open
      anchor="bottom"
      {...useModalPlace()}
      onClose={() => onClose()}
      data-testid={testId}
      slotProps={{
        paper: {
          ...keepInView,
          role: 'dialog',
          'aria-modal': true,
          'aria-labelledby': titleId,
          sx: {
            mx: 'auto',
            width: '100%',
            maxWidth: sheetWidth,
            maxHeight: 'calc(100% - 40px)',
            height: tall ? '100%' : undefined,
            borderRadius: '24px 24px 0 0',
          },
        },
      }}
    >
      <Box sx={{ display: 'flex', alignItems: 'center', pl: 2.5, pr: 1, pt: 1.5, pb: 0.5 }}>
        <Box sx={{ flex: 1, minWidth: 0 }}>
          <Typography variant="h6" component="h2" id={titleId}>
            {title}
          </Typography>
          {subtitle && (
            <Typography variant="body2" color="textSecondary">
              {subtitle}
            </Typography>
          )}
        </Box>
        <IconButton onClick={() => onClose()} aria-label="Tutup" title="Tutup">
          <CloseIcon />
        </IconButton>
      </Box>
      {top && <Box sx={{ px: 2, pt: 0.5, pb: 1.5 }}>{top}</Box>}
      <Box
        data-scroll-area=""
        sx={{ flex: 1, minHeight: 0, overflowY: 'auto', overscrollBehavior: 'contain' }}
      >
        <Box sx={{ px: 2, pt: 0.5, pb: bottom ? 2 : 'max(16px, env(safe-area-inset-bottom))' }}>
          {children}
        </Box>
      </Box>
      {bottom && <BottomArea maxWidth={sheetWidth}>{bottom}</BottomArea>}
    </Drawer>
  )
}
