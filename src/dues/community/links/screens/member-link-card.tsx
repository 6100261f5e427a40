/*
 * Shows the address of a member's page and lets the officer copy it, send it by WhatsApp or
 * replace it. All the data arrives in `link`; the card fetches nothing itself. A barrier replaces
 * the card with the sync notice, and the buttons appear only once there is an address.
 */
import CopyIcon from 'icon:content_copy'
import SendIcon from 'icon:send'
import { Button, ButtonRow } from '../../../../page/buttons/button'
import { copyText } from '../../../../page/clipboard'
import { confirmDialog } from '../../../../page/dialogs/dialogs'
import { type Answer, useAction } from '../../../../page/door'
import { Card } from '../../../../page/layout/stacks'
import { Text } from '../../../../page/layout/text'
import { openWhatsAppChat } from '../../../../page/sharing'
import { linkTexts } from '../../../../shared/labels/community'
import { SyncFirst } from './sync-first'

/**
 * `link` can't be null here, so the caller has to leave the card out for a member whose detail has
 * none.
 */
interface MemberLinkCardProps {
  memberId: string
  link: NonNullable<Answer<'members', 'detail'>['link']>
}

/** The address of one member's own page, and the ways to hand it over. */
export function MemberLinkCard({ memberId, link }: MemberLinkCardProps) {
  const { barrier, address, code, name, phone, canRotate } = link
  const rotate = useAction('links', 'rotateMember', { done: 'Tautan diganti' })
  const askToRotate = async () => {
    // The member id is passed only after the officer confirms; declining keeps the present link.
    if (await confirmDialog('Ganti tautan?', 'Ganti', { body: linkTexts.rotateNote })) await rotate(memberId)
  }
  // Built on every render, even before there is an address. That does no harm, since the only
  // button using it is rendered once the address exists.
  const message = `Halo ${name}, ini tautan ${code} untuk melihat tagihan, kuitansi, dan laporan kas: ${address}`
  // Stands below the hook so that useAction is called on every render. The notice takes over the
  // test id of the address text it replaces.
  if (barrier) return <SyncFirst barrier={barrier} testId="member-link-text" />
  return (
    <Card title="Tautan warga" testId="member-link">
      <Text tone={address ? undefined : 'muted'} testId="member-link-text">
        {address ?? 'Alamat tautan muncul setelah sinkron pertama.'}
      </Text>
      {address && (
        <ButtonRow>
          <Button
            icon={<CopyIcon />}
            onClick={() => copyText(address, 'Tautan disalin')}
            testId="member-link-copy"
          >
            Salin
          </Button>
          <Button
            icon={<SendIcon />}
            onClick={() => openWhatsAppChat(phone, message)}
            testId="member-link-wa"
          >
            Kirim WA
          </Button>
          {canRotate && (
            <Button busy={rotate.busy} onClick={askToRotate} testId="member-link-rotate">
              Ganti tautan
            </Button>
          )}
        </ButtonRow>
      )}
    </Card>
  )
}
