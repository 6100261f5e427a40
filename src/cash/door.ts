import { read, write } from '../app/door'
import { recordCashMovement } from './shift-cash'
import { closeOwnShift } from './shift-close'
import { loadOwnShift } from './shift-summary'
import { openShift } from './shifts'

export const cash = {
  ownShift: read(loadOwnShift),
  openShift: write(openShift),
  recordMovement: write(recordCashMovement),
  closeShift: write(closeOwnShift),
}
