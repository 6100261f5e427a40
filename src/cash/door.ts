import { read, write } from '../app/door'
import { opensShiftsByItself } from './auto-shifts'
import { loadOwnShift } from './own-shift'
import { recordCashMovement } from './shift-cash'
import { closeOwnShift } from './shift-close'
import { shiftRecapPaper } from './shift-recap'
import { findOpenStaffShift, openShift } from './shifts'

export const cash = {
  opensShiftsByItself: read(({ db }) => opensShiftsByItself(db)),
  hasOpenShift: read(context => findOpenStaffShift(context) !== undefined),
  ownShift: read(context => ({
    current: loadOwnShift(context),
    opensByItself: opensShiftsByItself(context.db),
  })),
  openShift: write(openShift),
  recordMovement: write(recordCashMovement),
  closeShift: write(closeOwnShift),
  recap: read(shiftRecapPaper),
  /** Who may change how the group records its cash. */
  mayChangeMode: read(({ user }) => user.systemRole === 'OWNER'),
}
