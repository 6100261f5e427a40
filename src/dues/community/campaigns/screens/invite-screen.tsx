/*
 * Lists a campaign's invitations and opens a WhatsApp chat for one of them at a time, from its row
 * or from the main button. The button takes the next of those not yet marked as sent. A chat that
 * opened puts its member into the sent set, which shortens that line and changes the icon and the
 * count.
 */
import ChatIcon from 'icon:chat'
import SentIcon from 'icon:check_circle-fill'
import UnsentIcon from 'icon:radio_button_unchecked'
import { useState } from 'react'
import { useAnswer } from '../../../../page/door'
import { useTask } from '../../../../page/feedback'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { useNextInLine } from '../../../../page/next-in-line'
import { ListRow } from '../../../../page/rows/list-row'
import { LongList } from '../../../../page/rows/long-list'
import { NoticeCard } from '../../../../page/rows/notice-card'
import { openWhatsAppChat } from '../../../../page/sharing'
import type { CampaignInvite } from '../invitations'

/** Invites one member at a tap. Who was invited is known only while this page is open. */
export function CampaignInviteScreen({ campaignId }: { campaignId: string }) {
  const invites = useAnswer('campaigns', 'invitations', campaignId)
  const [sent, setSent] = useState<ReadonlySet<string>>(new Set())
  const waiting = invites.filter(({ memberId }) => !sent.has(memberId))
  const [next, letOthersPass] = useNextInLine(waiting, ({ memberId }) => memberId)
  const send = useTask(async (invite: CampaignInvite) => {
    const { memberId, phone, text } = invite
    // React takes the same Set object for no change and would not draw the page again, so a copy
    // is made. A second tap on a sent row adds the same id and leaves the count as it was. An
    // invite without a phone lets the others pass, or the button would keep offering it; one with
    // a phone whose chat did not open simply stays unsent.
    if (await openWhatsAppChat(phone, text)) setSent(before => new Set(before).add(memberId))
    else if (!phone) letOthersPass(invite)
  })
  // An empty code or name is dropped from the title together with its dot.
  const row = (invite: CampaignInvite) => (
    <ListRow
      icon={sent.has(invite.memberId) ? <SentIcon /> : <UnsentIcon />}
      iconTone={sent.has(invite.memberId) ? 'success' : 'neutral'}
      title={[invite.code, invite.name].filter(Boolean).join(' · ')}
      trailing={null}
      onClick={() => send(invite)}
      testId={`invite-${invite.code}`}
    />
  )
  return (
    <PageFrame
      title="Ajak lewat WA"
      bottom={
        <MainAction
          icon={<ChatIcon />}
          onClick={() => next && send(next)}
          disabled={!next}
          busy={send.busy}
          testId="invite-next"
        >
          {next ? `Berikutnya: ${next.code}` : 'Semua sudah dikirim'}
        </MainAction>
      }
    >
      <NoticeCard tone="info" testId="invite-progress">
        {sent.size} dari {invites.length} sudah dikirim. Kirim satu per satu dan beri jeda beberapa detik.
      </NoticeCard>
      {invites.length > 0 && <LongList items={invites} keyOf={({ memberId }) => memberId} row={row} />}
    </PageFrame>
  )
}
