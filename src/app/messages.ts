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

export type ToWorker = { ask: Question } | { visible: boolean }

export type FromWorker =
  | { id: number; answer: unknown }
  | { id: number; failure: Failure }
  | { progress: { done: number; total: number } | undefined }
  | { changed: true }
  | { started: true }
  | { stopped: string }
