import { type ReactNode, useEffect, useLayoutEffect } from 'react'
import type { Progress } from '../app/messages'
import { askToLeave } from './dialogs/leave-question'
import { LongWork } from './dialogs/long-work'
import { keepFieldInView, showFieldsOfChoice } from './fields/field-in-view'
import { MessageBar } from './messages/message-bar'
import { dropEarlierMessages } from './messages/messages'
import { askBeforeLeaving, PageStack } from './stack/stack'
import './look/tokens.css'
import './look/base.css'

interface AppFrameProps {
  /** First screen and user: when one of them changes, all open pages close. */
  pagesKey: string
  progress?: Progress

  children: ReactNode
}

/** What stands around every page:  the stack, messages and the progress of long work. */
export function AppFrame({ pagesKey, progress, children }: AppFrameProps) {
  useEffect(keepFieldInView, [])
  useEffect(showFieldsOfChoice, [])
  useEffect(() => askBeforeLeaving(askToLeave), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each new first screen or user
  useLayoutEffect(dropEarlierMessages, [pagesKey])
  return (
    <>
      <PageStack key={pagesKey}>{children}</PageStack>
      <MessageBar />
      <LongWork progress={progress} />
    </>
  )
}
