/** The data of a push message. It comes from outside, and may hold anything. */
export type PushData = Record<string, unknown>

/** What the service worker tells the page: a message came while it was in view, or its notification was tapped. */
export type PushNews = { push: PushData; wasOpened: boolean }

/** Where the page finds the data of the notification that started it. */
export const LAUNCH_MARK = '#push='

export type PushRoute = 'proofs' | 'link-settings' | 'emergency' | `emergency:${string}`

export function pushRouteForNotification({ type, announcement_id }: PushData): PushRoute | undefined {
  if (type === 'vivov_proof' || type === 'vivov_gift') return 'proofs'
  if (type === 'vivov_account') return 'link-settings'
  if (type !== 'vivov_emergency') return undefined
  return typeof announcement_id === 'string' ? `emergency:${announcement_id}` : 'emergency'
}

export const supportReplyTicketNumber = ({ type, number }: PushData): string | undefined =>
  type === 'support_reply' && typeof number === 'string' && /^TK-\d{8}-\d{4,6}$/.test(number)
    ? number
    : undefined
