/**
 * Runs in the page before its own scripts: measures what a person waits for, from a tap or the start of the page until
 * what `expectPainted` named is painted. The page takes the time itself: asked from outside, it would tell of the asking.
 */
export function watchPage() {
  /** Questions to the worker, each as [asked, answered]. */
  let questions = []
  let measured
  const RealWorker = globalThis.Worker

  globalThis.Worker = class extends RealWorker {
    asked = new Map()

    constructor(...args) {
      super(...args)
      this.addEventListener('message', ({ data }) => {
        if ('answer' in data || 'failure' in data)
          questions.push([this.asked.get(data.id), performance.now()])
      })
    }

    postMessage(message, ...rest) {
      if (message.ask) this.asked.set(message.ask.id, performance.now())
      super.postMessage(message, ...rest)
    }
  }

  measureFrom(0)
  addEventListener('click', event => measureFrom(event.timeStamp), true)

  /** What the next tap, or the next start of the page, is to bring. */
  globalThis.expectPainted = selector => sessionStorage.setItem('expected', selector)

  /** How long it took, and how long the worker had of it. */
  globalThis.painted = () => measured

  function measureFrom(start) {
    questions = []
    measured = shown(sessionStorage.getItem('expected')).then(async () => {
      await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
      return { total: performance.now() - start, worker: timeWithOpenQuestion() }
    })
  }

  /** Looks only when the page has changed: to look at each frame would take half of a slow phone's time. */
  function shown(selector) {
    return new Promise(resolve => {
      const observer = new MutationObserver(() => {
        if (!isShown(selector)) return
        observer.disconnect()
        resolve()
      })
      observer.observe(document, { subtree: true, childList: true, attributes: true })
    })
  }

  const isShown = selector => {
    const element = document.querySelector(selector)
    return element && !element.closest('[inert]') && element.checkVisibility()
  }

  function timeWithOpenQuestion() {
    let sum = 0
    let until = 0
    for (const [asked, answered] of questions.sort(([a], [b]) => a - b)) {
      sum += Math.max(0, answered - Math.max(asked, until))
      until = Math.max(until, answered)
    }
    return sum
  }
}
