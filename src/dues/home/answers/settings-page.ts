import type { ServiceContext } from '../../../core/service-context'
import { currentGroupKind } from '../../../group/group-kind'
import { officerRights } from '../../../group/rights'
import { loadDuesSettings } from '../../../group/settings'

/** What the settings page needs to know who may do what on it. */
export const loadSettingsPage = (context: ServiceContext) => ({
  kind: currentGroupKind(context.db),
  worship: loadDuesSettings(context.db).worship,
  collectorEmergency: loadDuesSettings(context.db).collectorEmergency,
  ...officerRights(context),
})
