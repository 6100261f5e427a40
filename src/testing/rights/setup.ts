/*
 * Leaves the first steps to everybody; the setup form and `setUp` need a manager, and `changeKind`
 * the owner.
 */
import { everybody, managers, owner, type Rights } from './askers'

export const setup: Rights<'setup'> = {
  preset: { may: everybody },
  create: { may: everybody },
  branchChoice: { may: everybody, args: () => [] },
  chooseBranch: { may: everybody },
  setupForm: { may: managers, args: () => [] },
  setUp: { may: managers },
  changeKind: { may: owner, args: () => ['KOMUNITAS'] },
}
