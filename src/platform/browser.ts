/*
 * What tells one phone's browser from another's. Only for what no browser tells when it is asked.
 */

/** The part of `navigator` that is asked. */
interface BrowserTraits {
  userAgent: string
  /** Whether the program was opened from the home screen. Only iPhones know it, in each of their browsers. */
  standalone?: boolean
  userAgentData?: unknown
}

const own = (): BrowserTraits => navigator

export const isIPhone = (): boolean => own().standalone !== undefined

export const isInstalledOnIPhone = (): boolean => own().standalone === true

/**
 * An iPhone deletes what a site stored that nobody opened for seven days of use, unless it was added to the home
 * screen. There it begins with a storage of its own.
 */
export const isForgetfulTab = (): boolean => own().standalone === false

/** Also the browsers that are made of it. */
export const isChrome = (): boolean => own().userAgentData !== undefined

/**
 * A link in Telegram, Facebook or Instagram opens within that program: with a storage of its own, with downloads that
 * do nothing, and mostly without a share sheet. Some phones' own browsers are built alike, but give their name.
 * Telegram on Android gives itself out for Chrome.
 */
export function isInsideOtherApp({ userAgent, standalone }: BrowserTraits = own()): boolean {
  if ('TelegramWebview' in globalThis) return true
  if (standalone !== undefined) return !standalone && !userAgent.includes('Safari/')
  return /; wv\)|Version\/\S+ Chrome\//.test(userAgent) && !/(Browser|OPR)\//.test(userAgent)
}
