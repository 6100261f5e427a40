/*
 * Edits the treasurer's contact and the display switches for the residents' pages, and shows the
 * address of the public cash report with the ways to share or replace it. The outer component
 * reads the stored settings and decides whether the form can be shown at all; the inner one holds
 * the form and saves it. The report address stands apart from the form: its buttons act at once
 * and don't wait for saving.
 */
import CopyIcon from 'icon:content_copy'
import QrCodeIcon from 'icon:qr_code_2'
import ShareIcon from 'icon:share'
import { useEffect } from 'react'
import { Button, ButtonRow } from '../../../../page/buttons/button'
import { copyText } from '../../../../page/clipboard'
import { confirmDialog } from '../../../../page/dialogs/dialogs'
import { type Answer, actQuietly, useAction, useAnswer } from '../../../../page/door'
import { SwitchRow } from '../../../../page/fields/choice-rows'
import { useForm } from '../../../../page/fields/form'
import { PhoneField, TextField } from '../../../../page/fields/text-field'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Card } from '../../../../page/layout/stacks'
import { Note, Text } from '../../../../page/layout/text'
import { BarrierNotice } from '../../../../page/rows/barrier-notice'
import { SectionHeader } from '../../../../page/rows/section-header'
import { openAddress, shareText } from '../../../../page/sharing'
import { type Close, push } from '../../../../page/stack/stack'
import { linkTexts } from '../../../../shared/labels/community'
import { SyncFirst } from './sync-first'

export const openLinkSettings = () => push<void>(close => <LinkSettingsScreen close={close} />)

type Settings = Answer<'links', 'settings'>

/**
 * Shared by both branches of the screen, so title and test id are the same with the form and with
 * the notice.
 */
const page = { title: 'Tautan warga & laporan kas', testId: 'link-settings' }

/** The address of the public cash report, and what the residents' pages show of the group. */
export function LinkSettingsScreen({ close }: { close: Close<void> }) {
  const stored = useAnswer('links', 'settings')
  const { barrier } = stored
  // Sync being off doesn't hide the form: the contact can still be edited, and ReportAddress shows
  // its own notice in place of the address. Any other barrier replaces the whole form. The form is
  // a component of its own so that its hooks, including the request for a report code, run only
  // when it is shown.
  if (!barrier || barrier.kind === 'SYNC_OFF') return <LinkSettings stored={stored} close={close} />
  return (
    <PageFrame {...page}>
      <BarrierNotice barrier={barrier} title="Warga belum bisa membuka tautan dan laporan kas." />
    </PageFrame>
  )
}

function LinkSettings({ stored, close }: { stored: Settings; close: Close<void> }) {
  const { form, field: ownField } = useForm(stored.contact, 'link')
  // The whole form is sent on saving, not just the changed fields. The screen closes through
  // `then`.
  const save = useAction('links', 'saveContact', {
    done: 'Tersimpan. Tampil di tautan setelah sinkron.',
    then: () => close(),
  })
  // The only barrier that gets this far is SYNC_OFF, so this is true exactly when there is no
  // barrier. As a plain boolean it also keeps the effect below from running again for each new
  // settings object.
  const hasPages = !stored.barrier
  // Asks for the report code when the screen opens without a barrier, and again if the barrier
  // goes away while it is open. With sync off nothing is asked.
  useEffect(() => {
    if (hasPages) actQuietly('links', 'ensureReportCode')
  }, [hasPages])
  // Wraps the form's own field binding so that every input follows `mayChange`. `disabled` comes
  // after the spread and therefore wins. Someone without the right sees the stored values, and the
  // save button is left out for them. A new input should use this helper and not `ownField`, or it
  // would stay editable.
  const field = <Name extends keyof typeof form>(name: Name) => ({
    ...ownField(name),
    disabled: !stored.mayChange,
  })
  return (
    <PageFrame
      {...page}
      bottom={
        stored.mayChange && (
          <MainAction busy={save.busy} onClick={() => save(form)} testId="link-save">
            Simpan
          </MainAction>
        )
      }
    >
      <SectionHeader title="Laporan kas" />
      <ReportAddress {...stored} />
      <SectionHeader title="Hubungi bendahara" />
      <TextField
        {...field('contactName')}
        label="Nama"
        hint="mis. Bu Sari"
        capitalize="words"
        maxLength={60}
        testId="link-contact-name"
      />
      <PhoneField
        {...field('contactPhone')}
        label="Nomor WhatsApp"
        help="Tampil sebagai tombol di tautan warga"
        testId="link-contact-phone"
      />
      <SwitchRow
        {...field('showOfficerPhone')}
        label="Tampilkan WhatsApp bendahara di laporan kas"
        testId="link-show-phone"
      />
      <SwitchRow
        {...field('showPaidHouses')}
        label="Tampilkan rumah yang sudah lunas"
        detail="Kode rumah saja. Rumah yang belum bayar tidak pernah tampil."
        testId="link-show-paid"
      />
    </PageFrame>
  )
}

/**
 * Goes through the cases in order: a barrier shows the sync notice alone, a missing address shows
 * a placeholder without buttons, and an existing address shows the buttons. Replacing the address
 * additionally needs `mayChange`; copying, sharing and the poster don't.
 */
function ReportAddress({ barrier, address, groupName, mayChange }: Settings) {
  const rotate = useAction('links', 'rotateReport', { done: 'Alamat laporan kas diganti' })
  const askToRotate = async () => {
    const body = linkTexts.reportRotateNote
    // Declining leaves the present address as it is.
    if (await confirmDialog('Ganti alamat laporan kas?', 'Ganti', { body })) await rotate()
  }
  // Can be built without checking the address, because the button that calls it is rendered only
  // when there is one.
  const share = () => shareText(`Laporan kas ${groupName} bisa dilihat di ${address}`)
  // Must come after useAction above, so that the hook runs with and without a barrier.
  if (barrier) return <SyncFirst barrier={barrier} testId="kas-url" />
  return (
    <Card>
      <Text testId="kas-url">{address ?? 'Alamat laporan kas muncul setelah sinkron pertama.'}</Text>
      <Note>
        Halaman ini hanya berisi laporan yang sudah diterbitkan. Rumah yang belum bayar tidak pernah tampil.
      </Note>
      {address && (
        <ButtonRow>
          <Button icon={<CopyIcon />} onClick={() => copyText(address, 'Alamat disalin')} testId="kas-copy">
            Salin
          </Button>
          <Button icon={<ShareIcon />} onClick={share} testId="kas-share">
            Bagikan ke grup WA
          </Button>
          <Button icon={<QrCodeIcon />} onClick={() => openAddress(`${address}/poster`)} testId="kas-poster">
            Poster QR
          </Button>
          {mayChange && (
            <Button busy={rotate.busy} onClick={askToRotate} testId="kas-rotate">
              Ganti alamat
            </Button>
          )}
        </ButtonRow>
      )}
    </Card>
  )
}
