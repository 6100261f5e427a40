import ArrowBackIcon from '@mui/icons-material/ArrowBack'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'

interface TitleBarProps {
  title?: ReactNode
  subtitle?: ReactNode
  actions?: ReactNode
  onBack?: () => void
}

export function TitleBar({ title, subtitle, actions, onBack }: TitleBarProps) {
  return (
    <Box
      component="header"
      sx={{
        display: 'flex',
        alignItems: 'center',
        minHeight: 64,
        py: 0.5,
        pl: onBack ? 0.5 : 2.5,
        pr: 0.5,
        pt: 'calc(4px + env(safe-area-inset-top))',
      }}
    >
      {onBack && (
        <IconButton onClick={onBack} color="inherit" aria-label="Kembali" title="Kembali">
          <ArrowBackIcon />
        </IconButton>
      )}
      <Box sx={{ flex: 1, minWidth: 0, pl: onBack ? 0.5 : 0, pr: 1 }}>
        <Typography variant="h6" component="h1" tabIndex={-1} sx={{ ...twoLines, outline: 'none' }}>
          {title}
        </Typography>
        {subtitle && (
          <Typography variant="body2" color="text.secondary" noWrap>
            {subtitle}
          </Typography>
        )}
      </Box>
      {actions}
    </Box>
  )
}

const twoLines = {
  display: '-webkit-box',
  WebkitBoxOrient: 'vertical',
  WebkitLineClamp: 2,
  overflow: 'hidden',
  lineHeight: 1.2,
} as const
