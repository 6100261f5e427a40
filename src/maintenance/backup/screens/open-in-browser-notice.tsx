import { NoticeCard } from '../../../page/rows/notice-card'

/** Inside another app, whose downloads do nothing. */
export const OpenInBrowserNotice = () => (
  <NoticeCard tone="warning" title="Buka di browser dulu" testId="open-in-browser">
    Di sini file backup tidak bisa diunduh. Ketuk menu di pojok, lalu "Buka di browser".
  </NoticeCard>
)
