import { startTransition, useLayoutEffect, useRef, useState } from 'react'
import { recordError } from './fault-record'
import { showErrorSnackbar, showInfoSnackbar } from './messages/messages'
import { useOnItsWay } from './stack/layer-place'

/** Runs what is no action of a service, such as building a file to share. Its error is shown, and it gives none. */
export async function runWithFeedback<Result>(
  run: () => Promise<Result>,
  done?: string,
): Promise<Result | undefined> {
  try {
    const result = await run()
    if (done) showInfoSnackbar(done)
    return result
  } catch (error) {
    recordError(error, 'page')
    showErrorSnackbar(error)
    return undefined
  }
}

/** A button's task, run with feedback and one at a time. */
export const useTask = <Args extends unknown[], Result>(
  task: (...args: Args) => Promise<Result>,
  done?: string,
) => useOneAtATime((...args: Args) => runWithFeedback(() => task(...args), done))

/** A task that fills in something on its page, such as a photo or a place: the page's main button waits for it. */
export function useFillingTask<Args extends unknown[]>(task: (...args: Args) => Promise<void>) {
  const run = useTask(task)
  useOnItsWay(run.busy)
  return run
}

/**
 * While it runs, a second tap does nothing, and `busy` shows that it works. That ends in a transition, as what it
 * changed on screen mostly comes in one. React draws them one by one, in no fixed order: for the moment in which a
 * closed form is still there, the page stack holds back its taps.
 */
export function useOneAtATime<Args extends unknown[], Result>(run: (...args: Args) => Promise<Result>) {
  const running = useRef(false)
  // An object, which is never the one before: the end counts also when it came too soon for the start to be drawn.
  const [state, setState] = useState({ busy: false })
  useLayoutEffect(() => {
    if (!state.busy) running.current = false
  }, [state])

  async function runAlone(...args: Args): Promise<Result | undefined> {
    if (running.current) return undefined
    running.current = true
    setState({ busy: true })
    try {
      return await run(...args)
    } finally {
      startTransition(() => setState({ busy: false }))
    }
  }
  return Object.assign(runAlone, state)
}
