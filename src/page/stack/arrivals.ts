/** What was chosen on a page and is still on its way there: a photo that is being read, the answer to a new question. */
export function createArrivals() {
  let expected = 0
  const waiting = new Set<() => void>()

  function tellWhoWaits() {
    if (expected > 0) return
    for (const goOn of waiting) {
      waiting.delete(goOn)
      goOn()
    }
  }
  // What has come often sets off the next: that shows once the page is drawn.
  const tellSoon = () => queueMicrotask(tellWhoWaits)

  return {
    areExpected: () => expected > 0,
    /** Gives what tells that it has come, or never will. */
    expect() {
      expected++
      return () => {
        expected--
        tellSoon()
      }
    },
    /** Gives what ends the waiting. */
    whenAllAreThere(goOn: () => void) {
      waiting.add(goOn)
      tellSoon()
      return () => {
        waiting.delete(goOn)
      }
    },
  }
}
