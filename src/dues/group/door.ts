import { roleDisplayLabel } from '../../access/roles'
import { read, write } from '../../app/door'
import { changeGroupKind } from './change-kind'
import { runVivovSetup } from './first-setup'
import { currentGroupKind } from './group-kind'
import { homeTitle } from './group-name'

export const group = {
  /** What stands at the top of the home. */
  header: read(({ db, user }) => ({
    title: homeTitle(db),
    userName: user.name,
    roleLabel: roleDisplayLabel(user.systemRole, user.roleName),
  })),
  /** What the settings page needs to know who may do what on it. */
  settings: read(({ db, user }) => ({ kind: currentGroupKind(db), user })),
  changeKind: write(changeGroupKind),
  setUp: write(runVivovSetup),
}
