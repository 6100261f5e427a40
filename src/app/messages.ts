/*
 * What page and worker say to each other. The page asks, the worker answers; "changed" tells that answers
 * on screen may be old.
 */

export interface Question {
  id: number
  feature: string
  entry: string
  args: unknown[]
}

/** `rule` is the group's rules saying no; `fault` is ours, and already in the error log. */
export type Failure =
  { rule: { code: string; message: string; detail?: string; data?: unknown } } | { fault: string }

/** An error of the page, for the error log. */
export interface PageFault {
  source: string
  text: string
  stack?: string
}

export interface Progress {
  done: number
  total: number
}

export type ToWorker = { ask: Question } | { fault: PageFault } | { inView: boolean }

export type FromWorker =
  | { id: number; answer: unknown }
  | { id: number; failure: Failure }
  | { id: number; progress: Progress }
  | { changed: true }
  /** The books could not be opened, or the phone has closed them. */
  | { stopped: string }
