/*
 * Opens the first screen to everybody, but an expense's photo to `financeViewers`.
 */
import { everybody, financeViewers, type Rights } from './askers'

export const shell: Rights<'shell'> = {
  firstScreen: { may: everybody, args: () => [] },
  photo: { may: financeViewers, args: k => [k.expensePhoto] },
}
