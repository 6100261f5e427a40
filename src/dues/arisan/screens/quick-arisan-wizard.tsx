/*
 * Sets up an arisan from the shared terms and a pasted list of participants. The list must be read
 * first: until then there is no disclaimer to tick, and the button stays disabled. After that the
 * tick alone enables it. The action gets the pasted text itself, not the rows shown on the page.
 */
import { useAction, useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { SaveHint } from '../../../page/rows/notice-card'
import { SectionHeader } from '../../../page/rows/section-header'
import type { Close } from '../../../page/stack/stack'
import { PastedRows, PasteField, usePastedList } from '../../members/screens/pasted-list-fields'
import { ArisanTermsFields, DisclaimerHint, DisclaimerRow, useArisanTerms } from './arisan-terms'

/** Sets up a group that is only an arisan, on one page: its terms, and its members pasted from the chat. */
export function QuickArisanWizard({ close, name }: { close: Close<string>; name: string }) {
  const { today, generalFundName } = useAnswer('arisan', 'form')
  const { form, field } = useArisanTerms(today, name)
  const pasted = usePastedList()
  // Falsy until the pasted text has been read. The disclaimer sits inside the rows of the list, so
  // its hint also waits for the list; otherwise it would ask for a tick that isn't on the page.
  const { list } = pasted
  // Rows that were read but aren't ready: 12 rows with 10 ready give 2. They bring up a hint but
  // don't block saving.
  const unclear = list ? list.rows.length - list.ready : 0
  const save = useAction('arisan', 'quickSetUp', { done: 'Arisan dibuat', then: close })
  return (
    <PageFrame
      title="Arisan saja"
      testId="arisan-quick"
      bottom={
        <>
          {!list && <SaveHint tone="info">Tempel daftar peserta, lalu tekan "Baca daftar".</SaveHint>}
          {unclear > 0 && (
            <SaveHint>{unclear} baris tidak ikut arisan. Perbaiki dulu bila itu peserta.</SaveHint>
          )}
          {list && !form.disclaimerAccepted && <DisclaimerHint />}
          <MainAction
            disabled={!list || !form.disclaimerAccepted}
            busy={save.busy}
            onClick={() => save(form, pasted.text)}
            testId="arisan-save"
          >
            Simpan arisan
          </MainAction>
        </>
      }
    >
      <ArisanTermsFields field={field} generalFundName={generalFundName} />
      <SectionHeader title="Peserta" />
      <PasteField kind="ORANG" pasted={pasted} />
      {list && (
        <PastedRows list={list}>
          <DisclaimerRow field={field} />
        </PastedRows>
      )}
    </PageFrame>
  )
}
