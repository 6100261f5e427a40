/*
 * Says who may keep a shift and record cash movements.
 */
import { cashHolders, managers, type Rights, signedIn } from './askers'

/**
 * Three entries open to all who are signed in have no `args`: only the refusal of `nobody` is
 * tried there.
 */
export const cash: Rights<'cash'> = {
  opensShiftsByItself: { may: signedIn },
  hasOpenShift: { may: signedIn },
  ownShift: { may: signedIn, args: () => [] },
  openShift: { may: cashHolders, args: () => [0] },
  recordMovement: { may: managers, args: () => [{ type: 'OUT', amount: 1000, reason: 'parkir' }] },
  closeShift: { may: cashHolders, args: () => [0] },
  recap: { may: managers, args: k => [k.shiftId] },
  mayChangeMode: { may: signedIn },
}
