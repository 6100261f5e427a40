import { read, write } from '../app/door'
import { setSessionUser } from '../app/environment'
import { loadActivityLog } from './activity-log'
import { changeOwnPin, confirmOwnPin } from './own-pin'
import { loadRoleEditor, saveRole } from './role-editor'
import { loadRoleList } from './roles'
import { loadSignInPage, signIn } from './sign-in'
import { loadStaffEditor, submitStaffEditor } from './staff-editor'
import { loadStaffBoard } from './staff-list'

/** Who may do what with the group's money. */
export const access = {
  signInPage: read.open(loadSignInPage),
  signIn: write.open(signIn),
  lock: write.open(env => setSessionUser(env, undefined)),
  changeOwnPin: write(changeOwnPin),
  confirmOwnPin: write(confirmOwnPin),

  staff: read(loadStaffBoard),
  staffEditor: read(loadStaffEditor),
  saveStaff: write.open(submitStaffEditor),

  roles: read(loadRoleList),
  roleEditor: read(loadRoleEditor),
  saveRole: write(saveRole),

  activity: read(loadActivityLog),
}
