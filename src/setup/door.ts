/*
 * Names the set-up calls that screens can ask for. Those marked `open` work before anybody has
 * signed in; the others run with a service context, against which the functions behind them check
 * the user's rights.
 */
import { read, write } from '../app/door'
import { AppIdentity } from '../shared/identity'
import { loadSetupForm } from './answers/setup-form'
import { chooseBranch, loadBranchChoice } from './branches'
import { changeGroupKind } from './change-kind'
import { createGroup } from './create-group'
import { runVivovSetup } from './first-setup'
import { businessTypePreset } from './presets'

export const setup = {
  /** What a new group finds ready. */
  preset: read.open(() => businessTypePreset(AppIdentity.current.businessType)),
  create: write.open(createGroup),

  branchChoice: read.open(loadBranchChoice),
  chooseBranch: write.open(chooseBranch),

  setupForm: read(loadSetupForm),
  setUp: write(runVivovSetup),
  changeKind: write(changeGroupKind),
}
