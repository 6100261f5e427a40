/*
 * Loads an outlet's listing data and lets an officer edit and save it as one form. The outer
 * screen waits for the answer and shows a barrier if there is one; otherwise the inner editor
 * starts its form from the seed. Form and seed then travel together to the cards, which show typed
 * and stored state side by side. Approving a proposed point goes to the server on its own, and its
 * result is copied back into the form.
 */
import ExpandIcon from 'icon:keyboard_arrow_down'
import CollapseIcon from 'icon:keyboard_arrow_up'
import SaveIcon from 'icon:save'
import { useState } from 'react'
import { Button } from '../../../page/buttons/button'
import { actQuietly, useAction, useAnswer } from '../../../page/door'
import { useForm } from '../../../page/fields/form'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Text } from '../../../page/layout/text'
import { BarrierNotice } from '../../../page/rows/barrier-notice'
import { useOnItsWay } from '../../../page/stack/layer-place'
import type { Close } from '../../../page/stack/stack'
import { AppError } from '../../../shared/errors'
import { entryOfGpsFix } from '../../../shared/listing/map-point'
import type { ProfileForm } from '../../editor-form'
import type { ProfileField } from '../../validation'
import { CustomerCardPreview, FirstPublicationReviewBanner, ListingStatusCard, ListingSwitch } from './cards'
import type { EditorProps } from './editor'
import { MoreFields, moreFields } from './more-fields'
import { PendingPointCard } from './pending-point-card'
import { PriceList } from './price-list'
import { RequiredFields } from './required-fields'

interface EditorScreenProps {
  locationId: string
  close: Close<void>
}

/**
 * Shared by the barrier and the editor, so that both appear as the same page.
 */
const page = { title: 'Tampil di aplikasi pelanggan', testId: 'pp-list' }

export default function PublicProfileEditorScreen(props: EditorScreenProps) {
  const seed = useAnswer('listing', 'editor', props.locationId)
  // The editor is mounted only for a seed without a barrier. The split also keeps its hooks from
  // depending on a condition.
  if (!seed.barrier) return <PublicProfileEditor {...props} seed={seed} />
  return (
    <PageFrame {...page}>
      <BarrierNotice barrier={seed.barrier} />
    </PageFrame>
  )
}

/** Whether an outlet is on the map, and what the directory says of it. Only the prices are stored before "Simpan". */
function PublicProfileEditor({ locationId, close, seed }: EditorScreenProps & Pick<EditorProps, 'seed'>) {
  const editor = useForm<ProfileForm, ProfileField>(seed.form, 'pp')
  const [moreOpen, setMoreOpen] = useState(false)
  const parts = { editor, seed }

  const approvePoint = useAction('listing', 'decidePoint', {
    done: ({ locationName }) => `Titik lokasi ${locationName} disimpan`,
    // The server has stored the point by now. The form must take it over too, or the next save
    // would send the earlier one.
    then: fix => editor.change({ point: entryOfGpsFix(fix) }, ['location']),
  })
  useOnItsWay(approvePoint.busy) // until then the form holds the old point, and would put it back
  const save = useAction('listing', 'save', {
    done: changed => (changed ? 'Profil peta disimpan' : 'Tidak ada perubahan'),
    // Runs after a save without changes as well, since that is an answer and no failure.
    // Publishing is started but not awaited, so the screen closes without waiting for the
    // directory.
    then: () => {
      actQuietly('listing', 'publish')
      close()
    },
    // The answer tells whether the failure has been fully dealt with here; false leaves the usual
    // message to appear.
    failed: error => {
      // Errors of another kind, and those the form can't assign to its fields, end here. For the
      // rest, `takeFaults` has already handed the faults to the form.
      if (!(error instanceof AppError && editor.takeFaults(error))) return false
      // While folded, the additional fields aren't rendered and a fault among them would stay out
      // of sight. The error's data is keyed by field, so one match is enough to unfold them.
      if (moreFields.some(field => field in (error.data as object))) setMoreOpen(true)
      return error.code === 'UNREADABLE_RADIUS' // its field says all; the other refusals have a message too
    },
  })

  // The price list depends on the form or the stored listing, so it appears as soon as the switch
  // is turned on, and turning off a stored listing doesn't hide it before the save.
  return (
    <PageFrame
      {...page}
      bottom={
        <MainAction
          icon={<SaveIcon />}
          busy={save.busy}
          onClick={() => save(locationId, editor.form)}
          testId="pp-save"
        >
          Simpan
        </MainAction>
      }
    >
      {seed.consentReviewNeeded && <FirstPublicationReviewBanner locationId={locationId} />}
      {seed.outletName && <Text strong>Outlet: {seed.outletName}</Text>}
      {seed.pendingPoint && (
        <PendingPointCard
          proposal={seed.pendingPoint}
          isApproving={approvePoint.busy}
          onApprove={({ at }) => approvePoint(locationId, true, at)}
        />
      )}
      <ListingSwitch {...parts} />
      <CustomerCardPreview {...parts} />
      <ListingStatusCard {...parts} />
      <RequiredFields editor={editor} />
      {seed.shownPrices && (editor.form.listed || seed.isListed) && <PriceList shown={seed.shownPrices} />}
      <Button
        icon={moreOpen ? <CollapseIcon /> : <ExpandIcon />}
        onClick={() => setMoreOpen(!moreOpen)}
        testId="pp-more"
      >
        {moreOpen ? 'Sembunyikan isian tambahan' : 'Lengkapi profil (nama tampil, kontak, fasilitas, …)'}
      </Button>
      {moreOpen && <MoreFields {...parts} />}
    </PageFrame>
  )
}
