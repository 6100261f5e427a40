/*
 * Says who may see the boxes and funds, count or correct them, and read the weekly text.
 */
import { financeViewers, managers, type Rights, signedIn } from './askers'

export const boxes: Rights<'boxes'> = {
  list: { may: signedIn, args: () => [] },
  funds: { may: signedIn, args: () => [] },
  count: { may: managers },
  correct: { may: managers },
  weeklyText: { may: financeViewers, args: () => [] },
}
