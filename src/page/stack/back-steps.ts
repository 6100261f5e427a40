/** The browser's history, in which each step back has one entry for the back button to leave. */
export interface BrowserHistory {
  count(): number
  add(): void
  /** Takes the browser a moment; then `moved` must be called. */
  leave(steps: number): void
}

/** So long after something has closed by itself, a press that would leave the program was still meant for that. */
const REACTION_MS = 400

export interface Steps {
  count(): number
  takeBack(): void
  /** What has closed is still on screen. */
  areClosing(): boolean
}

/**
 * Keeps an entry in the browser's history for each step that there is to take back, so that the back button takes them
 * one by one and leaves the program only after the last.
 */
export function createBackSteps(history: BrowserHistory, steps: Steps) {
  let place = history.count() // where the person is, or will be after a step of our own
  let leaving = false
  let leavingSoon: ReturnType<typeof setTimeout> | undefined
  let cameBack = false // and hasn't tapped or typed anything since
  let loadsAnew = false // likewise
  const surplus = () => history.count() - steps.count()

  function follow() {
    if (leaving) return
    // Browsers skip the entries of a page that adds some without a tap: the back button would leave the program.
    if (!cameBack) for (let missing = -surplus(); missing > 0; missing--) history.add()
    place = history.count()
    // A step of our own would add up with a press that comes just then. What opens next may take over the entry, too.
    clearTimeout(leavingSoon)
    if (!loadsAnew) leavingSoon = setTimeout(leaveSurplus, REACTION_MS)
  }

  function leaveSurplus() {
    if (surplus() <= 0 || steps.areClosing()) return
    leaving = true
    place = steps.count()
    history.leave(surplus())
  }

  return {
    follow,
    /** The page is about to load anew: a step of our own would end that. */
    stay() {
      loadsAnew = true
      clearTimeout(leavingSoon)
    },
    moved() {
      leaving = false
      const isPress = history.count() < place // also one that came with a step of our own, and added up
      cameBack ||= history.count() !== place
      const wasForClosed = steps.areClosing() && surplus() >= 0
      if (isPress && !wasForClosed) steps.takeBack() // one step, however far it went
      follow()
    },
    /** The person has tapped or typed, so that entries may be added again. */
    used() {
      cameBack = false
      loadsAnew = false
      setTimeout(follow) // what the tap closes needs none
    },
  }
}
