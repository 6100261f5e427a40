import { type CashMode, cashModeOf, changeCashMode } from '../../cash/cash-mode'
import { inTransaction } from '../../core/database'
import { hasPermission, requirePermission, type ServiceContext } from '../../core/service-context'
import { type DuesBillingSettings, saveDuesBillingSettings } from '../../group/billing-settings'
import { businessName } from '../../group/business-profile'
import { isArisanGroupLocation } from '../../group/group-kind'
import { loadDuesSettings } from '../../group/settings'

export type BillingSettingsForm = Omit<DuesBillingSettings, 'autoCash'> & { cashMode: CashMode }

export function loadBillingSettings(context: ServiceContext) {
  const { db } = context
  const { shortName = '', greeting, reminderSteps, useCreditAuto, collectorQris } = loadDuesSettings(db)
  const form = { shortName, greeting, reminderSteps, useCreditAuto, collectorQris, cashMode: cashModeOf(db) }
  return {
    form,
    /** Stands in messages where no short name is set. The group's arisan has none: it always goes by its own name. */
    businessName: isArisanGroupLocation(db) ? undefined : businessName(db),
    mayChange: hasPermission(context, 'settings.manage'),
  }
}

/** All of the page or nothing: a refused change of the cash mode leaves the rest as it was, too. */
export function saveBillingSettingsForm(
  context: ServiceContext,
  { cashMode, ...settings }: BillingSettingsForm,
): void {
  requirePermission(context, 'settings.manage')
  inTransaction(context.db, () => {
    if (cashMode !== cashModeOf(context.db)) changeCashMode(context, cashMode)
    saveDuesBillingSettings(context, settings)
  })
}
