/** The browser's history, in which each step back has one entry for the back button to leave. */
export interface BrowserHistory {
  count(): number
  add(): void
  /** Takes the browser a moment; then `moved` must be called. */
  leave(steps: number): void
}

/**
 * Keeps an entry in the browser's history for each step that there is to take back, so that the back button takes them
 * one by one and leaves the program only after the last.
 */
export function createBackSteps(history: BrowserHistory, stepsThereAre: () => number, stepBack: () => void) {
  let leaving = false
  let cameBack = false // and hasn't tapped or typed anything since

  function follow() {
    if (leaving) return
    const surplus = history.count() - stepsThereAre()
    // Browsers skip the entries of a page that adds some without a tap: the back button would leave the program.
    if (!cameBack) for (let missing = -surplus; missing > 0; missing--) history.add()
    if (surplus > 0) {
      leaving = true
      history.leave(surplus)
    }
  }

  const followLater = () => void setTimeout(follow)

  return {
    follow,
    followLater,
    moved() {
      const byUser = !leaving
      leaving = false
      cameBack ||= byUser
      if (byUser && history.count() < stepsThereAre()) stepBack() // one step, however far it went
      follow()
    },
    /** The person has tapped or typed, so that entries may be added again. */
    used() {
      cameBack = false
      followLater()
    },
  }
}
