/*
 * Says who may look at an arisan, run its rounds and take its cash.
 */
import { cashHolders, managers, owner, type Rights, signedIn } from './askers'

/**
 * Steps such as `draw` and `payOut` have no `args`, so only their refusals are tried.
 */
export const arisan: Rights<'arisan'> = {
  list: { may: signedIn, args: () => [] },
  form: { may: managers, args: () => [] },
  create: { may: managers },
  quickSetUp: { may: managers },
  detail: { may: signedIn, args: k => [k.arisanId] },
  partOf: { may: managers, args: k => [k.memberId] },
  round: { may: signedIn, args: k => [k.roundId] },
  issueDeposits: { may: managers },
  takeCash: { may: cashHolders },
  draw: { may: managers },
  drawWinner: { may: signedIn, args: k => [k.roundId] },
  chooseTurn: { may: managers },
  payoutQuestion: { may: managers },
  payOut: { may: managers },
  createGroup: { may: owner },
  switchGroup: { may: signedIn },
}
