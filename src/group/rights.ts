import { editionConfig } from '../core/config'
import { hasPermission, requirePermission, type ServiceContext } from '../core/service-context'
import { AppError } from '../shared/errors'
import type { Permission } from '../shared/labels/access'

/** Who holds it approves as the group's chair, whatever the role is called. */
export const CHAIR_PERMISSION: Permission = 'sales.discount.unlimited'

export const isChair = (context: ServiceContext): boolean => hasPermission(context, CHAIR_PERMISSION)

export const isCollectorUser = ({ user }: ServiceContext): boolean =>
  user.systemRole === editionConfig.collector.role

/** Whether the signed-in officer keeps the group's records: members, fees, bills and funds. */
export const canManageVivov = (context: ServiceContext): boolean => hasPermission(context, 'customers.manage')

export const requireVivovManage = (context: ServiceContext): void =>
  requirePermission(context, 'customers.manage')

export const canSeeNames = (context: ServiceContext): boolean =>
  hasPermission(context, 'customers.view') || canManageVivov(context)

/** On bills and on the round: a collector must know whom to ask, and how to reach them. */
export const canSeePayerNames = (context: ServiceContext): boolean =>
  isCollectorUser(context) || canSeeNames(context)

export const canSeePayerPhones = (context: ServiceContext): boolean =>
  isCollectorUser(context) || hasPermission(context, 'customers.contact')

export const canSeeBills = (context: ServiceContext): boolean => hasPermission(context, 'services.operate')

/** Whether the signed-in officer may take what is owed, or given for a campaign. */
export const canTakeDues = (context: ServiceContext): boolean =>
  canSeeBills(context) && hasPermission(context, 'sales.checkout')

/** Whether the home leads to all sales. A collector must not read the payments of other blocks. */
export const canSeeSales = (context: ServiceContext): boolean =>
  !isCollectorUser(context) && hasPermission(context, 'sales.view')

export function refuseCollectorOutflow(context: ServiceContext): void {
  if (isCollectorUser(context)) throw new AppError('FORBIDDEN', 'Penagih tidak bisa mencatat uang keluar')
}

/** First in everything that takes money out or moves it between funds and accounts. */
export function requireNotCollectorForOutflow(context: ServiceContext): void {
  refuseCollectorOutflow(context)
  requireVivovManage(context)
}

/** Whether the signed-in officer may see the group's money. */
export const canSeeFinance = (context: ServiceContext): boolean =>
  !isCollectorUser(context) &&
  (hasPermission(context, 'customers.view') || hasPermission(context, 'finance.view'))

export function requireFinanceView(context: ServiceContext): void {
  if (!canSeeFinance(context)) throw new AppError('FORBIDDEN', 'Kas hanya untuk Bendahara dan Ketua.')
}

/** What the home and the settings offer to the signed-in officer. Screens never read permissions themselves. */
export const officerRights = (context: ServiceContext) => ({
  isOwner: context.user.systemRole === 'OWNER',
  canManage: canManageVivov(context),
  canSeeBills: canSeeBills(context),
  canTakeDues: canTakeDues(context),
  canCountBoxes: canManageVivov(context) && hasPermission(context, 'sales.checkout'),
  canSeeSales: canSeeSales(context),
  canKeepShift: hasPermission(context, 'shift.manage'),
  canChangeSettings: hasPermission(context, 'settings.manage'),
  canManageStaff: hasPermission(context, 'users.manage'),
})

export const canManageOfficers = (context: ServiceContext): boolean =>
  hasPermission(context, 'users.manage') || hasPermission(context, 'settings.manage')

/** Its report holds the balances and what each house owes. */
export const canSeeHandover = (context: ServiceContext): boolean =>
  canManageOfficers(context) || canSeeFinance(context)

export function requireHandoverView(context: ServiceContext): void {
  if (!canManageOfficers(context)) requireFinanceView(context)
}

export function requireOfficerManager(context: ServiceContext): void {
  if (!canManageOfficers(context))
    throw new AppError('FORBIDDEN', 'Hanya pemilik akun yang mengatur pengurus')
}
