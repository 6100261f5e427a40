/*
 * Starts a headless browser and speaks the DevTools protocol with it over two pipes. `connect`
 * turns what comes in into events: a reply goes out under its id, anything else under its method's
 * name, and `call` waits for the reply that bears its own id. `openBrowser` attaches to the first
 * page, makes it a phone with touch, and returns functions that work through that one session. The
 * caller ends with `close`, which waits until the process has gone.
 */
import { spawn } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { findBrowser } from '../scripts/find-browser.mjs'

const quietFlags = [
  '--headless',
  '--no-sandbox',
  '--no-first-run',
  '--lang=id-ID',
  '--hide-scrollbars',
  '--password-store=basic',
  '--enable-unsafe-swiftshader',
  ...[
    'background-networking',
    'component-update',
    'extensions',
    'sync',
    'back-forward-cache',
    'field-trial-config',
  ].map(what => `--disable-${what}`),
]

/**
 * A phone-sized page, driven over the bare DevTools protocol: Playwright's listeners have each script parsed again for
 * stack traces, which is a good part of what the start costs. `firstScript` runs before the page's own.
 */
export async function openBrowser(profile, firstScript) {
  const flags = [...quietFlags, '--remote-debugging-pipe', `--user-data-dir=${profile}`, 'about:blank']
  // The browser reads commands from descriptor 3 and writes replies to 4, so the order of the two
  // pipes matters.
  const browser = spawn(findBrowser(), flags, { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] })
  // Listened for from the start, or an exit before `close` would go unheard and `close` would wait
  // forever.
  const exited = once(browser, 'exit')
  const { events, call } = connect(browser.stdio[3], browser.stdio[4])
  const { sessionId } = await call('Target.attachToTarget', { targetId: await findPage(call), flatten: true })
  const send = (method, params) => call(method, params, sessionId)
  await send('Page.enable')
  await send('Emulation.setDeviceMetricsOverride', {
    width: 390,
    height: 800,
    deviceScaleFactor: 1,
    mobile: true,
  })
  await send('Emulation.setTouchEmulationEnabled', { enabled: true })
  await send('Emulation.setFocusEmulationEnabled', { enabled: true })
  await send('Page.addScriptToEvaluateOnNewDocument', { source: `(${firstScript})()` })
  const touch = (type, touchPoints) => send('Input.dispatchTouchEvent', { type, touchPoints })

  return {
    // The load event is awaited before the navigation is sent; the other way round a quick page
    // could load unheard.
    goto: url => Promise.all([once(events, 'Page.loadEventFired'), send('Page.navigate', { url })]),
    tap: point => Promise.all([touch('touchStart', [point]), touch('touchEnd', [])]),
    type: text => send('Input.insertText', { text }),
    async evaluate(run, ...args) {
      // The function travels as source text, so it can use nothing from around it, only its
      // arguments, and those must survive JSON: `evaluate(f, 'a', 2)` runs `(f)(...["a",2])`.
      const expression = `(${run})(...${JSON.stringify(args)})`
      const { result, exceptionDetails } = await send('Runtime.evaluate', {
        expression,
        awaitPromise: true,
        returnByValue: true,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.exception.description)
      return result.value
    },
    /** The trace's events while `work` runs. */
    async trace(work) {
      const parts = []
      events.on('Tracing.dataCollected', ({ value }) => parts.push(value))
      await send('Tracing.start', {
        traceConfig: { includedCategories: ['devtools.timeline'], excludedCategories: ['*'] },
      })
      await work()
      // The last parts arrive between the end and `tracingComplete`, so the reply to `Tracing.end`
      // alone would be too early.
      await Promise.all([once(events, 'Tracing.tracingComplete'), send('Tracing.end')])
      return parts.flat()
    },
    async close() {
      call('Browser.close')
      await exited
    },
  }
}

/** The protocol's messages are JSON, each ended by a zero byte. */
function connect(output, input) {
  const events = new EventEmitter()
  let lastId = 0
  let rest = ''
  input.setEncoding('utf8').on('data', text => {
    const messages = (rest + text).split('\0')
    // A chunk may stop inside a message: `{"id":1}`, a zero byte and `{"id"` give one whole
    // message, and `{"id"` waits here for the next chunk.
    rest = messages.pop()
    for (const { id, method, params, ...reply } of messages.map(message => JSON.parse(message)))
      events.emit(method ?? `reply ${id}`, params ?? reply)
  })
  async function call(method, params, sessionId) {
    const id = ++lastId
    output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    const [{ result, error }] = await once(events, `reply ${id}`)
    if (error) throw new Error(`${method}: ${error.message}`)
    return result
  }
  return { events, call }
}

async function findPage(call) {
  // A browser that has just started may have no page yet, so it is asked again every 50 ms,
  // without a limit.
  for (;;) {
    const page = (await call('Target.getTargets')).targetInfos.find(({ type }) => type === 'page')
    if (page) return page.targetId
    await sleep(50)
  }
}
