import type { ApprovalCredentials } from '../../access/approvals'
import { loadSessionUser } from '../../access/session-user'
import { verifyLoginPin } from '../../access/sign-in'
import type { AppEnv } from '../../app/environment'
import { type SessionUser, userHasPermission } from '../../core/service-context'
import { holdsGroup } from '../../group/business-profile'
import { AppError, newForbiddenError } from '../../shared/errors'

/*
 * A backup holds everything that the group knows, and a restore undoes what was recorded since. Both are also
 * within reach before anybody signs in, when an update is required.
 */

const managesBackups = (user: SessionUser | undefined) =>
  user !== undefined && userHasPermission(user, 'backup.manage')

export const mayShareBackups = (env: AppEnv): boolean => managesBackups(env.session)

/** A phone without a group has nothing to lose, and nobody whose PIN could be asked. */
export const mayRestore = (env: AppEnv): boolean => mayShareBackups(env) || !holdsGroup(env.db)

/** Wrong PINs count as at the sign-in: here they could otherwise be tried without end. */
export async function requireBackupApproval(
  env: AppEnv,
  approval: ApprovalCredentials | undefined,
): Promise<void> {
  if (!approval) throw newForbiddenError()
  const approverId = await verifyLoginPin(env, approval.username, approval.pin)
  if (!managesBackups(loadSessionUser(env.db, approverId)))
    throw new AppError('FORBIDDEN', 'Akun tersebut tidak memiliki hak "Backup & restore"')
}
