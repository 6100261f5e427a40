/*
 * Puts a stub in place of navigator and runs fake timers, so that the minute of waiting passes at
 * once. Each row names the browser's answer, the permission state after it and the expected
 * result.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { locateCurrentPosition } from './location'

const fix = { coords: { latitude: -6.1753924, longitude: 106.8271528, accuracy: 8 } }

test.each([
  ['the question was swiped away', { code: 1 }, 'prompt', 'denied'],
  ['the question was left open', undefined, 'prompt', 'denied'],
  ['the answer was "Block"', { code: 1 }, 'denied', 'deniedForever'],
  ['no signal came', { code: 3 }, 'granted', 'timeout'],
  [
    'a web view tells no permissions',
    fix,
    undefined,
    { latE6: -6_175_392, lngE6: 106_827_153, accuracyM: 8 },
  ],
])('%s', async (_, answer, stateAfter, expected) => {
  let state = 'prompt'
  vi.stubGlobal('navigator', {
    permissions: { query: () => (stateAfter ? Promise.resolve({ state }) : Promise.reject(new TypeError())) },
    geolocation: {
      getCurrentPosition(resolve: (fix: object) => void, reject: (error: object) => void) {
        // The state changes only once the position is asked for, so reading the permission too
        // early would give "prompt".
        state = stateAfter ?? state
        // Without an answer neither callback runs, and the 60-second timer rejects with code 1.
        if (answer) return answer === fix ? resolve(answer) : reject(answer)
      },
    },
  })
  vi.useFakeTimers()
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
  const located = locateCurrentPosition()
  await vi.runAllTimersAsync()
  expect(await located).toEqual(expected)
})
