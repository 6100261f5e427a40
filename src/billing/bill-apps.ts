import type { AppDatabase } from '../core/database'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { AppError } from '../shared/errors'
import type { Permission } from '../shared/labels/access'
import type { BillInvoice, BillPayment } from './invoices'
import type { BillSchedulePlanner } from './schedules/schedule-planner'
import type { BillSchedule } from './schedules/schedule-terms'

/**
 * One kind of billing, such as dues or rents. Every schedule and bill names its own, and a phone can receive
 * rows of a kind that it doesn't know: nothing may be done to those.
 */
export interface BillingApp {
  readonly code: string
  readonly makePlanner: (db: AppDatabase, schedule: BillSchedule) => BillSchedulePlanner
  /** What the sale that records a payment calls a kind of line, on a bill that has a name of its own. */
  readonly saleLineName: (db: AppDatabase, invoice: BillInvoice) => string | undefined
  /** The name of a sale's line by the kind of the bill's line, where this application has a word of its own. */
  readonly kindLabel: (lineKind: string) => string | undefined
  /** Takes back what the application itself did with a payment that is being cancelled. */
  readonly onPaymentVoid: (context: ServiceContext, payment: BillPayment, invoice: BillInvoice) => void
  /** Sets aside for the payer what the standing payments gave beyond the bill: the whole surplus, which may be 0 again. */
  readonly onSurplus: (
    context: ServiceContext,
    invoice: BillInvoice,
    payments: readonly BillPayment[],
    surplus: number,
  ) => void
}

const billingAppRegistry = new Map<string, BillingApp>()

export function registerBillingApp(app: BillingApp): void {
  billingAppRegistry.set(app.code, app)
}

export function requireBillingApp(code: string): BillingApp {
  const app = billingAppRegistry.get(code)
  if (!app) throw new AppError('BILLING_APP', `Aplikasi tagihan ${code} belum terpasang`)
  return app
}

export function requireBillingAppRight(
  context: ServiceContext,
  code: string,
  permission: Permission,
): BillingApp {
  const app = requireBillingApp(code)
  requirePermission(context, permission)
  return app
}
