/*
 * Joins the pasted text, what was understood of it and the saving on one screen. `usePastedList`
 * holds the text and the list, and the save button and the month appear once there is a list.
 * Saving sends the text and not the rows shown, and lines that are left over come back to be read
 * again.
 */
import { useState } from 'react'
import { useAction, useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { SaveHint } from '../../../page/rows/notice-card'
import type { Close } from '../../../page/stack/stack'
import { FirstBilledMonth } from './first-billed-month'
import { PastedRows, PasteField, usePastedList } from './pasted-list-fields'

/** The members as the group already has them: a list in a chat. */
export function PasteListScreen({ close }: { close: Close<void> }) {
  const { kind, memberWord, hasNoBlocks, earliestMonth, ...defaults } = useAnswer('members', 'form')
  /** Nothing until she changes it: houses that are there then keep theirs. */
  const [chosenMonth, chooseMonth] = useState<string>()
  // The month is part of the reading, so another choice has the list read anew.
  const pasted = usePastedList(chosenMonth)
  // Left lines replace the text, so the next tap sends only those, and `isNumbered` goes with them
  // as what is known of the list they came from. With nothing left the screen closes.
  const save = useAction('members', 'addPasted', {
    done: ({ saved }) => `${saved} ${memberWord.toLowerCase()} tersimpan.`,
    then: ({ left, isNumbered }) => {
      if (left) pasted.read(left, { isNumbered })
      else close()
    },
  })
  const { text, before, list } = pasted
  return (
    <PageFrame
      title="Tempel daftar dari WA"
      testId="paste-list"
      bottom={
        list && (
          <>
            {list.classNote && <SaveHint testId="paste-class">{list.classNote}</SaveHint>}
            <MainAction
              disabled={list.ready === 0}
              busy={save.busy}
              onClick={() => save(text, before, chosenMonth)}
              testId="paste-save"
            >
              Simpan {list.ready} baris
            </MainAction>
          </>
        )
      }
    >
      <PasteField kind={kind} hasNoBlocks={hasNoBlocks} pasted={pasted} />
      {list && (
        <PastedRows list={list}>
          <FirstBilledMonth
            first={earliestMonth}
            fees={defaults.billedFees}
            value={chosenMonth ?? defaults.firstBilledMonth}
            onChange={chooseMonth}
            testId="paste-first"
          />
        </PastedRows>
      )}
    </PageFrame>
  )
}
