import { type AppDatabase, queryAll, queryOne } from '../core/database'
import type { Row } from '../core/schema/rows'
import { hasPermission, type ServiceContext } from '../core/service-context'
import { CHAIR_PERMISSION, isChair } from '../group/rights'
import { AppError } from '../shared/errors'
import { beginPinAttempt } from './pin-attempts'
import { verifyPin } from './pins'
import { type RoleRights, rolePermissions } from './roles'

/*
 * The consent of a second officer, who types username and PIN on the phone of the first. Both approvals
 * answer the approver's user id, for the caller to store.
 */

/** What an approver typed. */
export interface ApprovalCredentials {
  username: string
  pin: string
}

/** What the officer reads when a chair's approval fails. */
export interface ChairApprovalTexts {
  /** The approver lacks the right. */
  notAllowed: string
  /** Nobody has approved yet, and the signed-in officer can't. */
  required: string
  /** The approver also recorded the item, and somebody else could approve it. */
  ownItem: string
}

/** Whoever recorded an item approves it alone only when nobody else could. */
export function approveWithChairPin(
  context: ServiceContext,
  credentials: ApprovalCredentials | undefined,
  texts: ChairApprovalTexts,
  creatorId: string | null | undefined,
): string {
  const { db, user } = context
  const approvesOwnItem = (id: string) => id === creatorId && hasOtherUnlimitedApprover(db, id)
  if (!credentials) {
    if (isChair(context) && !approvesOwnItem(user.id)) return user.id
    throw new AppError('APPROVAL_REQUIRED', texts.required)
  }
  const approver = findApprover(context, credentials, 'Username atau PIN Ketua salah')
  if (!approver.permissions.includes(CHAIR_PERMISSION)) throw new AppError('FORBIDDEN', texts.notAllowed)
  if (approvesOwnItem(approver.id)) throw new AppError('FORBIDDEN', texts.ownItem)
  return approver.id
}

/** Whether the signed-in officer can't approve an item of their own. */
export const needsOtherApprover = (context: ServiceContext): boolean =>
  !isChair(context) || hasOtherUnlimitedApprover(context.db, context.user.id)

/** Whether some other active officer may approve as chair. */
export const hasOtherUnlimitedApprover = (db: AppDatabase, userId: string): boolean =>
  queryAll<RoleRights>(
    db,
    'SELECT DISTINCT r.system_role, r.permissions_json FROM users u JOIN roles r ON r.id = u.role_id WHERE u.active = 1 AND u.deleted_at IS NULL AND u.id <> ?',
    [userId],
  ).some(role => rolePermissions(role).includes(CHAIR_PERMISSION))

/** Voiding or refunding a sale; a supervisor may approve their own. */
export function resolveVoidApprover(
  context: ServiceContext,
  credentials: ApprovalCredentials | undefined,
): string {
  if (hasPermission(context, 'sales.void')) return context.user.id
  if (!credentials) {
    throw new AppError('APPROVAL_REQUIRED', 'Tindakan ini memerlukan otorisasi supervisor')
  }
  const approver = findApprover(context, credentials, 'Username atau PIN supervisor salah')
  if (!approver.permissions.includes('sales.void')) {
    throw new AppError('FORBIDDEN', 'Supervisor tersebut tidak memiliki hak untuk menyetujui tindakan ini')
  }
  return approver.id
}

function findApprover(
  { db, deviceValues }: ServiceContext,
  { username: typedName, pin }: ApprovalCredentials,
  refusal: string,
): { id: string; permissions: readonly string[] } {
  const username = typedName.trim().toLowerCase()
  const attempt = beginPinAttempt(deviceValues, username)
  const user = queryOne<Row<'users'>>(
    db,
    'SELECT * FROM users WHERE username = ? AND active = 1 AND deleted_at IS NULL',
    [username],
  )
  if (!user || !verifyPin(pin, user.pin_hash)) throw new AppError('APPROVAL_INVALID', refusal)
  attempt.succeed()
  const role = queryOne<RoleRights>(db, 'SELECT system_role, permissions_json FROM roles WHERE id = ?', [
    user.role_id,
  ])
  return { id: user.id, permissions: role ? rolePermissions(role) : [] }
}
