/*
 * Collects the terms and the slots of a new arisan and sends them to the `create` action in one
 * go. The terms live in the form of `useArisanTerms`, the slots in a state of their own, and they
 * meet only when the button is pressed. The button stays disabled until the disclaimer is ticked,
 * and a hint above it says so.
 */
import { useState } from 'react'
import { useAction, useAnswer } from '../../../page/door'
import { RadioRows } from '../../../page/fields/choice-rows'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { SectionHeader } from '../../../page/rows/section-header'
import type { Close } from '../../../page/stack/stack'
import { arisanLateRules } from '../../../shared/labels/arisan'
import { ArisanTermsFields, asOptions, DisclaimerHint, DisclaimerRow, useArisanTerms } from './arisan-terms'
import { type Slots, SlotsEditor } from './slots-editor'

/** Closes with the new arisan's id. */
export function ArisanFormScreen({ close }: { close: Close<string> }) {
  const { today, members, generalFundName } = useAnswer('arisan', 'form')
  const { form, field } = useArisanTerms(today)
  // Kept beside the form because the type of the shared terms leaves `slots` out. `save` puts them
  // back to make the whole draft.
  const [slots, setSlots] = useState<Slots>([])
  // `close` is handed over as `then`, so the screen closes through the action and not in the click
  // handler.
  const save = useAction('arisan', 'create', { done: 'Arisan dibuat', then: close })
  return (
    <PageFrame
      title="Buat arisan"
      testId="arisan-form"
      bottom={
        <>
          {!form.disclaimerAccepted && <DisclaimerHint />}
          <MainAction
            disabled={!form.disclaimerAccepted}
            busy={save.busy}
            onClick={() => save({ ...form, slots })}
            testId="arisan-save"
          >
            Simpan arisan
          </MainAction>
        </>
      }
    >
      <ArisanTermsFields field={field} generalFundName={generalFundName} />
      <SectionHeader title="Kalau pemenang belum bayar setoran" />
      <RadioRows
        {...field('lateRule')}
        label="Kalau pemenang belum bayar setoran"
        options={asOptions(arisanLateRules)}
      />
      <SlotsEditor members={members} slots={slots} onChange={setSlots} />
      <DisclaimerRow field={field} />
    </PageFrame>
  )
}
