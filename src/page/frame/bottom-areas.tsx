import Box from '@mui/material/Box'
import Fab from '@mui/material/Fab'
import type { ReactElement, ReactNode } from 'react'
import { Button, type ButtonProps } from '../buttons/button'
import { MaxWidthBody } from './max-width-body'

/** Marks what a message bar must not cover: `<Box {...keepInView}>`. */
export const keepInView = { 'data-keep-in-view': '' }

interface AreaProps {
  maxWidth: number
  children: ReactNode
}

export function BottomArea({ maxWidth, children }: AreaProps) {
  return (
    <Box
      {...keepInView}
      sx={{ borderTop: 1, borderColor: 'divider', pb: 'max(12px, env(safe-area-inset-bottom))', pt: 1.5 }}
    >
      <MaxWidthBody maxWidth={maxWidth}>
        <Box sx={{ display: 'flex', flexDirection: 'column', gap: 1, px: 2 }}>{children}</Box>
      </MaxWidthBody>
    </Box>
  )
}

export function NavigationArea({ children }: { children: ReactNode }) {
  return (
    <Box {...keepInView} sx={{ borderTop: 1, borderColor: 'divider', pb: 'env(safe-area-inset-bottom)' }}>
      {children}
    </Box>
  )
}

export function FloatingArea({ maxWidth, children }: AreaProps) {
  return (
    <Box sx={{ position: 'absolute', inset: 'auto 0 0', pointerEvents: 'none', zIndex: 1 }}>
      <MaxWidthBody maxWidth={maxWidth}>
        <Box sx={{ display: 'flex', justifyContent: 'flex-end', p: 2 }}>
          <Box {...keepInView} sx={{ pointerEvents: 'auto' }}>
            {children}
          </Box>
        </Box>
      </MaxWidthBody>
    </Box>
  )
}

/** The one thing that a page is for: `<PageFrame bottom={<MainAction …>Simpan</MainAction>}>`. */
export const MainAction = (props: Omit<ButtonProps, 'variant'>) => <Button {...props} variant="filled" />

interface FloatingButtonProps {
  icon: ReactElement
  label: string
  onClick: () => void
  testId?: string
}

/** Adds something to the list behind it. */
export function FloatingButton({ icon, label, onClick, testId }: FloatingButtonProps) {
  return (
    <Fab variant="extended" onClick={() => onClick()} data-testid={testId}>
      {icon}
      {label}
    </Fab>
  )
}
