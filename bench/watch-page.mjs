/** Runs in the page before its own scripts: measures what a person waits for. */
export function watchPage() {
  let tappedAt = 0
  /** Questions to the worker, each as [asked, answered]. */
  let questions = []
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

  addEventListener(
    'click',
    event => {
      tappedAt = event.timeStamp
      questions = []
    },
    true,
  )

  /** How long after the last tap, or the start of the page, this was painted; and how long the worker had of it. */
  globalThis.painted = async selector => {
    if (!isShown(selector)) await new Promise(resolve => tellWhenShown(selector, resolve))
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
    return { total: performance.now() - tappedAt, worker: timeWithOpenQuestion() }
  }

  /** Looks only when the page has changed: to look at each frame would take half of a slow phone's time. */
  function tellWhenShown(selector, tell) {
    const observer = new MutationObserver(() => {
      if (!isShown(selector)) return
      observer.disconnect()
      tell()
    })
    observer.observe(document, { subtree: true, childList: true, attributes: true })
  }

  const isShown = selector => {
    const element = document.querySelector(selector)
    return element?.checkVisibility() && !element.closest('[inert]')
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
