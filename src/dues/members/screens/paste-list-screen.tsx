import { useState } from 'react'
import { useAction, useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import type { Close } from '../../../page/stack/stack'
import { FirstBilledMonth } from './first-billed-month'
import { PastedRows, PasteField, readyRows, usePastedList } from './pasted-list-fields'

/** The members as the group already has them: a list in a chat. */
export function PasteListScreen({ close }: { close: Close<void> }) {
  const { kind, memberWord, earliestMonth, ...defaults } = useAnswer('members', 'form')
  const pasted = usePastedList()
  const [firstBilledMonth, setFirstBilledMonth] = useState(defaults.firstBilledMonth)
  const save = useAction('members', 'addPasted', {
    done: ids => `${ids.length} ${memberWord.toLowerCase()} ditambahkan`,
    then: () => {
      const left = pasted.linesLeft()
      if (left) pasted.read(left)
      else close()
    },
  })
  const { list } = pasted
  const ready = readyRows(list)
  return (
    <PageFrame
      title="Tempel daftar dari WA"
      testId="paste-list"
      bottom={
        list && (
          <MainAction
            disabled={ready.length === 0}
            busy={save.busy}
            onClick={() => save(ready, firstBilledMonth)}
            testId="paste-save"
          >
            Simpan {ready.length} baris
          </MainAction>
        )
      }
    >
      <PasteField kind={kind} pasted={pasted} />
      {list && (
        <PastedRows list={list}>
          <FirstBilledMonth
            first={earliestMonth}
            value={firstBilledMonth}
            onChange={setFirstBilledMonth}
            testId="paste-first"
          />
        </PastedRows>
      )}
    </PageFrame>
  )
}
