/*
 * Checks what the sharing functions answer under different browsers, by putting a made-up
 * `navigator` in place of the real one. Each case mixes the traits of a browser with the state of
 * the tap, and the expected end follows from both. The stubs are global, so they are taken away
 * after every test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { filesCanLeave, openLink, share } from './share'

afterEach(() => void vi.unstubAllGlobals())

const chrome = { userAgentData: {} }
const safari = { standalone: false }

test.each([
  { who: 'Chrome', traits: chrome, type: 'application/pdf', tap: true, end: 'shared' },
  {
    who: 'Chrome, when its tap is over,',
    traits: chrome,
    type: 'application/pdf',
    tap: false,
    end: 'refused',
  },
  {
    who: 'Chrome, whose tap is over for a kind it never takes,',
    traits: chrome,
    type: 'application/zip',
    tap: false,
    end: 'impossible',
  },
  {
    who: 'Chrome, which finds a file too large,',
    traits: chrome,
    type: 'text/plain',
    tap: true,
    refuses: true,
    end: 'impossible',
  },
  { who: 'an iPhone', traits: safari, type: 'application/zip', tap: true, end: 'shared' },
  {
    who: 'an iPhone, whose tap is over sooner than it tells,',
    traits: safari,
    type: 'text/plain',
    tap: true,
    refuses: true,
    end: 'refused',
  },
])('$who answers to $type: $end', async ({ traits, type, tap, refuses, end }) => {
  vi.stubGlobal('navigator', {
    ...traits,
    userActivation: { isActive: tap },
    // Yes to everything, so "impossible" must come from the type list or from a refusal. A zip in
    // Chrome fails the list before the tap is looked at, hence not "refused".
    canShare: () => true,
    share: async () => {
      if (refuses) throw new DOMException('Permission denied', 'NotAllowedError')
    },
  })
  expect(await share({ files: [new File(['1'], 'berkas', { type })], title: 'Berkas' })).toBe(end)
})

test.each([
  { sheet: 'no share sheet', canShare: undefined, leave: false },
  { sheet: 'a share sheet for texts alone', canShare: ({ files }: ShareData) => !files, leave: false },
  { sheet: 'a share sheet for files', canShare: ({ files }: ShareData) => files?.length === 1, leave: true },
])('inside another app with $sheet files can leave: $leave', ({ canShare, leave }) => {
  vi.stubGlobal('TelegramWebview', {})
  // Without `canShare` the optional call gives undefined, which must count as no. The third sheet
  // wants exactly one file, as many as the probe holds.
  vi.stubGlobal('navigator', { ...chrome, canShare })
  expect(filesCanLeave()).toBe(leave)
})

test.each([
  { where: 'on the home screen of an iPhone', traits: { standalone: true }, opens: true },
  { where: 'in a browser that blocks it', traits: chrome, opens: false },
])('a page for which no window is answered $where: opened $opens', ({ traits, opens }) => {
  vi.stubGlobal('navigator', { ...traits, userActivation: { isActive: true } })
  // The null alone can't decide: on the home screen it still counts as opened.
  vi.stubGlobal('window', { open: () => null })
  expect(openLink('https://lumeka.example/kas')).toBe(opens)
})
