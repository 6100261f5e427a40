import { editionConfig } from '../core/config'
import { hasPermission, requirePermission, type ServiceContext } from '../core/service-context'
import { AppError } from '../shared/errors'

export const collectorOutflowMessage = 'Penagih tidak bisa mencatat uang keluar'

/** First in everything that takes money out or moves it between funds and accounts. */
export function requireNotCollectorForOutflow(context: ServiceContext): void {
  if (isCollectorUser(context)) throw new AppError('FORBIDDEN', collectorOutflowMessage)
  requirePermission(context, 'customers.manage')
}

/** Whether the signed-in officer may see the group's money. */
export const canSeeFinance = (context: ServiceContext): boolean =>
  !isCollectorUser(context) &&
  (hasPermission(context, 'customers.view') || hasPermission(context, 'finance.view'))

export function requireFinanceView(context: ServiceContext): void {
  if (!canSeeFinance(context)) throw new AppError('FORBIDDEN', 'Kas hanya untuk Bendahara dan Ketua.')
}

export const isCollectorUser = ({ user }: ServiceContext): boolean =>
  user.systemRole === editionConfig.collector.role

export const canSeeNames = (context: ServiceContext): boolean =>
  hasPermission(context, 'customers.view') || hasPermission(context, 'customers.manage')
