/*
 * Switches between two views on the answer to `ownShift`: the running shift when there is one,
 * otherwise a form that opens one. Closing goes through a dialog that answers the shift, and a
 * recap is printed or shared if that shift has really ended.
 */
import LockOpenIcon from 'icon:lock_open'
import { useState } from 'react'
import { ask, useAction, useAnswer } from '../../page/door'
import { useTask } from '../../page/feedback'
import { RupiahAmountField } from '../../page/fields/amount-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { Text } from '../../page/layout/text'
import { printOrSharePaper } from '../../page/printing'
import { push } from '../../page/stack/stack'
import type { Shift } from '../shifts'
import { CloseShiftDialog } from './close-shift-dialog'
import { OpenShift } from './open-shift'

/** Where an officer opens a shift, sees what the drawer should hold, and counts it at the end. */
export function ShiftCashScreen() {
  const { current, opensByItself } = useAnswer('cash', 'ownShift')
  // Stays 0 unless the officer types something, so a shift can be opened without any change in the
  // drawer.
  const [openingCash, setOpeningCash] = useState(0)
  const open = useAction('cash', 'openShift', { done: 'Shift dibuka' })
  const printRecap = useTask(async (shiftId: string) =>
    printOrSharePaper(await ask('cash', 'recap', shiftId), 'Rekap shift'),
  )

  // The hooks stand above this branch because React needs the same ones in the same order on each
  // render, whether a shift is open or not.
  if (current) {
    const countAndClose = async () => {
      // Waits until the dialog is gone. Leaving it without closing the shift gives no shift, hence
      // the `?.` before the status.
      const closed = await push<Shift>(close => <CloseShiftDialog booked={current.booked} close={close} />)
      // A collector's shift stays open with what he keeps.
      if (closed?.status === 'CLOSED') printRecap(closed.id)
    }
    return <OpenShift {...current} onClose={countAndClose} />
  }
  return (
    <PageFrame
      title="Shift & kas"
      maxWidth={760}
      testId="shift-none"
      bottom={
        <MainAction
          icon={<LockOpenIcon />}
          busy={open.busy}
          onClick={() => open(openingCash)}
          testId="shift-open"
        >
          Buka shift
        </MainAction>
      }
    >
      <Text>
        Belum ada shift terbuka.{' '}
        {opensByItself
          ? 'Shift terbuka sendiri saat uang tunai diterima.'
          : 'Buka shift sebelum menerima uang tunai (DP atau pembayaran).'}
      </Text>
      <RupiahAmountField
        label="Modal awal di laci"
        help="Uang kembalian yang ada di laci saat mulai"
        value={openingCash}
        onChange={setOpeningCash}
        testId="shift-opening-cash"
      />
    </PageFrame>
  )
}
