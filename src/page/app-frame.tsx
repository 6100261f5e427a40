import CssBaseline from '@mui/material/CssBaseline'
import { ThemeProvider } from '@mui/material/styles'
import { type ReactNode, useEffect } from 'react'
import type { Progress } from '../app/messages'
import { LongWork } from './dialogs/long-work'
import { keepFieldInView } from './fields/field-in-view'
import { MessageBar } from './messages/message-bar'
import { PageStack } from './stack/stack'
import { buildAppTheme } from './theme'
import './look/tokens.css'
import './look/base.css'

export const appTheme = buildAppTheme()

interface AppFrameProps {
  /** First screen and user: when one of them changes, all open pages close. */
  pagesKey: string
  progress?: Progress
  theme?: typeof appTheme
  children: ReactNode
}

/** What stands around every page: colours, the stack, messages and the progress of long work. */
export function AppFrame({ pagesKey, progress, theme = appTheme, children }: AppFrameProps) {
  useEffect(keepFieldInView, [])
  return (
    <ThemeProvider theme={theme}>
      <CssBaseline />
      <PageStack key={pagesKey}>{children}</PageStack>
      <MessageBar />
      <LongWork progress={progress} />
    </ThemeProvider>
  )
}
