/*
 * Shows how an outlet's listing stands: the request to look it over, the switch, a preview and the
 * directory's answer. The cards draw on two sources, the form for what is being typed and the seed
 * for what is stored, and several combine both. The switch writes into the form and so takes
 * effect with the screen's save, whereas the review button acts on the server at once.
 */
import PlaceIcon from 'icon:location_on'
import ClockIcon from 'icon:schedule'
import ShareIcon from 'icon:share'
import ListedIcon from 'icon:travel_explore'
import { Button } from '../../../page/buttons/button'
import { useAction } from '../../../page/door'
import { SwitchRow } from '../../../page/fields/choice-rows'
import { Beside, Card, Stack } from '../../../page/layout/stacks'
import { Heading, Note, Text } from '../../../page/layout/text'
import { NoticeCard } from '../../../page/rows/notice-card'
import { shareText } from '../../../page/sharing'
import { buildSettings } from '../../../shared/build-settings'
import { formatDateLong, formatShortDateTime } from '../../../shared/dates'
import { storeCategoryLabel } from '../../../shared/listing/categories'
import type { ProfileForm } from '../../editor-form'
import { type EditorProps, FieldErrorLines, serviceLocationSummary } from './editor'

const site = buildSettings.directorySiteName

export function FirstPublicationReviewBanner({ locationId }: { locationId: string }) {
  // Confirms what is stored, by the outlet's id alone; unsaved input in the form has no part in
  // it.
  const confirmListingReview = useAction('listing', 'confirmReview', {
    done: 'Terima kasih, data yang tampil sudah Anda periksa',
  })
  return (
    <NoticeCard
      tone="info"
      icon={<ListedIcon />}
      testId="pp-review"
      action={
        <Button
          variant="filled"
          busy={confirmListingReview.busy}
          onClick={() => confirmListingReview(locationId)}
          testId="pp-review-ok"
        >
          Sudah sesuai
        </Button>
      }
    >
      Sekarang usaha Anda tampil di {site}. Periksa yang tampil.
    </NoticeCard>
  )
}

/**
 * A denial locks the switch only while it is off, so a listing that is on can still be taken down.
 * A warehouse has it locked either way. The reason for the denial is shown in both positions.
 */
export function ListingSwitch({ editor, seed }: EditorProps) {
  const { listed } = editor.form
  return (
    <Card>
      <SwitchRow
        label="Tampilkan di peta Lumeka"
        value={listed}
        onChange={on => editor.change({ listed: on }, 'all')}
        disabled={seed.isWarehouse || (!listed && seed.switchDenial !== null)}
        testId="pp-listed"
      />
      <Note testId="pp-consent-text">
        Nama, kategori, jam buka, lokasi, alamat, nomor WhatsApp, dan harga yang Anda tandai untuk outlet ini
        akan bisa dilihat siapa saja di aplikasi dan website Lumeka ({site}) dan bisa muncul di Google.
        Matikan kapan saja untuk menghapusnya dari Lumeka.
      </Note>
      {seed.switchDenial && <Note testId="pp-owner-only">{seed.switchDenial}</Note>}
      {listed && seed.listedAt && <Note>Dinyalakan {formatShortDateTime(seed.listedAt)}</Note>}
      <FieldErrorLines editor={editor} of={['listed']} />
    </Card>
  )
}

/** What a customer will see, while it is being typed. */
export function CustomerCardPreview({ editor: { form }, seed }: EditorProps) {
  // The first chosen type names the business, so the order of the types matters. The broader group
  // stands in until a type is chosen.
  const category = form.types[0] ?? form.group
  // Compared as text, which works because both sides are dates written year first. The last closed
  // day itself still counts as closed, and a missing date becomes an empty string, which sorts
  // before any date and so means open.
  const isClosed = (form.tempClosedUntil ?? '') >= seed.utcToday
  // A temporary closure outranks the hours. Those come from the seed, so they don't follow the
  // typing.
  const hours = isClosed ? `Tutup sementara s/d ${formatDateLong(form.tempClosedUntil)}` : seed.todaysHours
  return (
    <Card testId="pp-preview">
      <Note>Pratinjau kartu pelanggan</Note>
      <Stack gap="none">
        <Heading>{form.name.trim() || seed.defaultName}</Heading>
        <Text tone="muted">{category ? storeCategoryLabel(category) : 'Kategori belum dipilih'}</Text>
      </Stack>
      <Beside start={<PlaceIcon />}>
        <Text size="small">{placeLineOf(form)}</Text>
      </Beside>
      <Beside start={<ClockIcon />}>
        <Text size="small">{hours ?? 'Jam buka belum diatur'}</Text>
      </Beside>
    </Card>
  )
}

function placeLineOf(form: ProfileForm): string {
  const summary = serviceLocationSummary(form)
  // With the exact place hidden, the typed address is left out of the preview even when it is
  // filled in; the districts and the city remain.
  if (form.hideExact) return summary ? `${summary} · alamat persis disembunyikan` : 'Wilayah belum dipilih'
  // Empty parts are dropped before joining, so no separator dangles: "Jl. Melati 5" with Cibiru
  // and Kota Bandung gives "Jl. Melati 5 · Cibiru, Kota Bandung", and without a region just the
  // street.
  return [form.address.trim(), summary].filter(Boolean).join(' · ') || 'Alamat belum diisi'
}

/** What the directory has answered, and how the last push went. */
export function ListingStatusCard({ editor, seed: { status, isListed } }: EditorProps) {
  // Any one of three is enough to show the card: the form wants a listing, the stored outlet has
  // one, or a page address is still known. So it stays after switching off for as long as the
  // status carries an address.
  if (!status || (!editor.form.listed && !isListed && !status.url)) return null
  const { url, isHidden, warnings, push } = status
  // A hidden listing gets no promise that sending will make it appear. The address decides the
  // rest: without one there is neither the share button nor the success tone.
  const notYet = `Belum tampil di ${site}${isHidden ? '' : ' · akan tampil setelah terkirim'}`
  return (
    <NoticeCard
      tone={url ? 'success' : 'info'}
      icon={url ? undefined : <ClockIcon />}
      title={url ? `Tampil di ${site}` : notYet}
      testId="pp-status"
      action={
        url && (
          <Button icon={<ShareIcon />} onClick={() => shareText(url)} testId="pp-share">
            Bagikan
          </Button>
        )
      }
    >
      <Stack gap="small">
        {url && <Text size="code">{url}</Text>}
        {warnings.map((warning, place) => (
          <Note key={place}>• {warning}</Note>
        ))}
        {push && <Note testId="pp-push-status">{push}</Note>}
      </Stack>
    </NoticeCard>
  )
}
