/*
 * Binds the cash functions to the names by which callers reach them, each wrapped in `read` or
 * `write` according to whether it changes data. Most entries hand straight over to one function,
 * while closing a shift first picks between two by who is calling.
 */
import { read, write } from '../app/door'
import { handOverCash } from '../dues/cashbook/collectors/collector-cash'
import { isCollectorUser } from '../group/rights'
import type { DifferenceCause } from '../shared/cash-count'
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
  closeShift: write((context, countedCash: number, note?: string, cause?: DifferenceCause) => {
    // A collector's shift ends when its cash is handed over.
    const close = isCollectorUser(context) ? handOverCash : closeOwnShift
    // The choice is made anew at each call, so both functions must accept the same counted cash,
    // note and cause, and their results must suit the same caller.
    return close(context, countedCash, note, cause)
  }),
  recap: read(shiftRecapPaper),
  /** Who may change how the group records its cash. */
  mayChangeMode: read(({ user }) => user.systemRole === 'OWNER'),
}
