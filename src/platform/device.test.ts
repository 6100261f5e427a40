/*
 * Gives readDeviceInfo made-up navigators and compares what it finds. toEqual passes over
 * undefined properties, so a case lists only what could be read.
 */
import { expect, test } from 'vitest'
import { type DeviceNavigator, readDeviceInfo } from './device'

/**
 * The user agent says Android 10 but the hints say 14.0.0: the expected "14" shows that the hints
 * win and lose their trailing zeros.
 */
const telling = (platform: string, told: Record<string, string>): DeviceNavigator => ({
  userAgent:
    platform === 'Android' ? 'Mozilla/5.0 (Linux; Android 10; K)' : 'Mozilla/5.0 (X11; Linux x86_64)',
  userAgentData: { platform, getHighEntropyValues: async () => told },
})
const phone = { model: 'HP Satu', platformVersion: '14.0.0', architecture: 'arm', bitness: '64' }
/**
 * The empty model must be left out, "x86" and "64" join to the lookup name x8664, and 6.1.0 is no
 * Android release.
 */
const computer = { model: '', platformVersion: '6.1.0', architecture: 'x86', bitness: '64' }

test.each([
  [
    'a phone',
    telling('Android', phone),
    { system: 'Android', model: 'HP Satu', release: '14', abi: 'arm64-v8a' },
  ],
  ['a computer', telling('Linux', computer), { system: 'Linux', abi: 'x86_64' }],
  [
    'a browser that tells little',
    { userAgent: 'Mozilla/5.0 (Android 13; Mobile)' },
    { system: 'Android', release: '13' },
  ],
  [
    'an iPhone',
    { userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X)' },
    { system: 'iPhone' },
  ],
  [
    'a browser that refuses',
    { userAgent: '', userAgentData: { platform: 'Android', getHighEntropyValues: () => Promise.reject() } },
    {},
  ],
])('reads %s', async (_, navigator, expected) => {
  expect(await readDeviceInfo(navigator)).toEqual(expected)
})
