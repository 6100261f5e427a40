import { NoticeCard } from '../../../page/rows/notice-card'

/** Inside another app, which lets no file out. */
export const OpenInBrowserNotice = () => (
  <NoticeCard tone="warning" title="Buka di browser dulu" testId="open-in-browser">
    Di sini backup tidak bisa disimpan. Ketuk menu di pojok, lalu "Buka di browser".
  </NoticeCard>
)
