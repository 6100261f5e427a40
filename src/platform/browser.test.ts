/*
 * Checks isInsideOtherApp against a table of user agents, handing in the traits so that the real
 * navigator isn't asked. Rows with an undefined standalone go through the Android pattern, the
 * others through the iPhone's test for Safari/.
 */
import { expect, test } from 'vitest'
import { isInsideOtherApp } from './browser'

const android = 'Mozilla/5.0 (Linux; Android 13; SM-A045F) AppleWebKit/537.36 (KHTML, like Gecko)'
const iPhone =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko)'

// The phone maker's row matches Version/4.0 Chrome/ as an embedded page does; only MiuiBrowser/
// turns it to false.
test.each([
  ['Chrome', `${android} Chrome/125.0.0.0 Mobile Safari/537.36`, undefined, false],
  [
    'Facebook',
    `${android.replace(')', '; wv)')} Version/4.0 Chrome/125.0.0.0 Mobile Safari/537.36`,
    undefined,
    true,
  ],
  [
    'an app that leaves the mark out',
    `${android} Version/4.0 Chrome/125.0.0.0 Mobile Safari/537.36`,
    undefined,
    true,
  ],
  [
    "the browser of a phone's maker",
    `${android} Version/4.0 Chrome/125.0.0.0 Mobile Safari/537.36 MiuiBrowser/14.10`,
    undefined,
    false,
  ],
  ['Safari', `${iPhone} Version/17.5 Mobile/15E148 Safari/604.1`, false, false],
  ['Instagram on an iPhone', `${iPhone} Mobile/15E148 Instagram 333.0`, false, true],
  ['the home screen of an iPhone', `${iPhone} Mobile/15E148`, true, false],
])('%s opens the page inside another app, or not', (_, userAgent, standalone, isInside) => {
  expect(isInsideOtherApp({ userAgent, standalone })).toBe(isInside)
})
