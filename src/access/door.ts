import { read, write } from '../app/door'
import { setSessionUser } from '../app/environment'
import { closeShiftsOfLeavers } from '../cash/leavers'
import { cashInHand } from '../dues/cashbook/collectors/collector-cash'
import { loadActivityLog } from './activity-log'
import { warningOfOnlyPin } from './forgotten-pin'
import { changeOwnPin, confirmOwnPin } from './own-pin'
import { loadRoleEditor, saveRole } from './role-editor'
import { loadRoleList } from './roles'
import { loadSignInPage, signIn } from './sign-in'
import { loadStaffEditor, type StaffForm, submitStaffEditor } from './staff-editor'
import { loadStaffBoard } from './staff-list'

/** Who may do what with the group's money. */
export const access = {
  signInPage: read.open(loadSignInPage),
  signIn: write.open(signIn),
  lock: write.open(env => setSessionUser(env, undefined)),
  onlyPinWarning: read(({ db, user }) => warningOfOnlyPin(db, user.id)),
  changeOwnPin: write(changeOwnPin),
  confirmOwnPin: write(confirmOwnPin),

  staff: read(loadStaffBoard),
  staffEditor: read((context, staffId?: string) => ({
    ...loadStaffEditor(context, staffId),
    /** Counts as handed over when the member is switched off. */
    cashInHand: staffId === undefined ? 0 : (cashInHand(context, staffId)?.amountIdr ?? 0),
  })),
  saveStaff: write.open((env, staffId: string | undefined, form: StaffForm) =>
    submitStaffEditor(env, staffId, form, closeShiftsOfLeavers),
  ),

  roles: read(loadRoleList),
  roleEditor: read(loadRoleEditor),
  saveRole: write(saveRole),

  activity: read(loadActivityLog),
}
