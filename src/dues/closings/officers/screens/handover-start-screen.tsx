/*
 * Takes the successor's name and starts a handover for the officer it was given. The action
 * answers with the new handover's id, and that id opens the report where both sides agree.
 */
import ReportIcon from 'icon:assignment'
import { useState } from 'react'
import { useAction } from '../../../../page/door'
import { TextField } from '../../../../page/fields/text-field'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Text } from '../../../../page/layout/text'
import { replace } from '../../../../page/stack/stack'
import { HandoverDetailScreen } from './handover-detail-screen'
import type { Officer } from './officers-screen'

/** Asks who comes; the report then takes this page's place. */
export function HandoverStartScreen({ officer: { id, name, position } }: { officer: Officer }) {
  // Held only on this page until the button is pressed, and then passed on as typed, next to the
  // id of the officer who leaves.
  const [successor, setSuccessor] = useState('')
  // `replace` and not `push`: going back from the report then doesn't lead to this form, where
  // another press would start a handover again.
  const start = useAction('officers', 'startHandover', {
    then: handover => replace<void>(close => <HandoverDetailScreen id={handover} close={close} />),
  })
  return (
    <PageFrame
      title="Serah terima pengurus"
      bottom={
        <MainAction
          icon={<ReportIcon />}
          busy={start.busy}
          onClick={() => start(id, successor)}
          testId="handover-start"
        >
          Buat laporan serah terima
        </MainAction>
      }
    >
      <Text>
        {position} sekarang: {name}. Laporan serah terima dibuat dari data hari ini: saldo kas, pos dana,
        tunggakan per rumah, vivov khusus, arisan, dan laporan yang sudah terbit. Isinya tidak berubah sesudah
        dibuat.
      </Text>
      <TextField
        label={`Nama ${position} baru`}
        hint="mis. Pak Dedi"
        capitalize="words"
        value={successor}
        onChange={setSuccessor}
        testId="handover-to-name"
      />
    </PageFrame>
  )
}
