/*
 * Page and worker write stamps into the browser's trace. Each stamp carries the CPU time that its thread has used so
 * far, which other programs on the machine disturb far less than the clock.
 */

/** Runs in the page before its own scripts: stamps a tap, or the start, and the frame that shows what it was to bring. */
export function stampPage() {
  let openQuestions = 0
  let lastMessageAt = 0
  let measured = location.pathname === '/' ? measure('start', '[data-testid^=officer-]') : undefined

  globalThis.Worker = class extends Worker {
    constructor(...args) {
      super(...args)
      this.addEventListener('message', ({ data }) => {
        if ('answer' in data || 'failure' in data) openQuestions--
        lastMessageAt = performance.now()
      })
    }

    postMessage(message, ...rest) {
      if (message.ask) openQuestions++
      lastMessageAt = performance.now()
      super.postMessage(message, ...rest)
    }
  }

  /** Looks only when the page has changed: to look at each frame would be work of its own. */
  function measure(name, selector) {
    console.timeStamp(`@from ${name}`)
    return new Promise((resolve, reject) => {
      setTimeout(reject, 30_000, new Error(`${name} was never painted`))
      const observer = new MutationObserver(() => {
        const element = document.querySelector(selector)
        if (!element || element.closest('[inert]') || !element.checkVisibility()) return
        observer.disconnect()
        afterPaint(() => resolve(console.timeStamp(`@painted ${name}`)))
      })
      observer.observe(document, { subtree: true, childList: true, attributes: true })
    })
  }

  function afterPaint(run) {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = run
    requestAnimationFrame(() => port2.postMessage(0))
  }

  globalThis.measureNextTap = (name, selector) => {
    const begin = () => {
      measured = measure(name, selector)
    }
    addEventListener('click', begin, { capture: true, once: true })
  }

  globalThis.painted = () => measured

  /** Page and worker have nothing left to do. */
  globalThis.quiet = async () => {
    do {
      await new Promise(resolve => setTimeout(resolve, 150))
      await new Promise(resolve => requestIdleCallback(resolve, { timeout: 2000 }))
    } while (openQuestions > 0 || performance.now() - lastMessageAt < 150)
  }
}

/** Runs in the worker before its own code: stamps each question and its answer. */
export function stampWorker() {
  const post = self.postMessage.bind(self)
  self.addEventListener(
    'message',
    ({ data: { ask } }) => ask && console.timeStamp(`@ask ${ask.id} ${ask.feature}.${ask.entry}`),
  )
  self.postMessage = (message, ...rest) => {
    post(message, ...rest)
    if ('answer' in message || 'failure' in message) console.timeStamp(`@answer ${message.id}`)
  }
}

/** For each measured step, the milliseconds of the page's thread, and the worker's for the questions that it waited for. */
export function readStamps(events) {
  const stamps = events
    .filter(({ name, args }) => name === 'TimeStamp' && args.data.message?.startsWith('@'))
    .map(({ args, ts, tts }) => {
      const [kind, name, entry] = args.data.message.slice(1).split(' ')
      return { kind, name, entry, at: ts, cpu: tts / 1000 }
    })
  const costs = {}
  for (const from of stamps.filter(({ kind }) => kind === 'from')) {
    const painted = stamps.find(({ kind, name }) => kind === 'painted' && name === from.name)
    const within = stamps.filter(({ at }) => at >= from.at && at <= painted.at)
    // Checking a PIN is slow on purpose.
    const questions = within.filter(({ kind, entry }) => kind === 'ask' && entry !== 'access.signIn')
    const costOf = ask =>
      (within.find(({ kind, name }) => kind === 'answer' && name === ask.name) ?? ask).cpu - ask.cpu
    costs[from.name] = {
      page: painted.cpu - from.cpu,
      worker: questions.reduce((sum, ask) => sum + costOf(ask), 0),
    }
  }
  return costs
}
