import type { ServiceContext } from '../../../core/service-context'
import { currentGroupKind, isArisanGroupLocation } from '../../../group/group-kind'
import { officerRights } from '../../../group/rights'
import { loadDuesSettings } from '../../../group/settings'

/** What the settings page needs to know who may do what on it. */
export function loadSettingsPage(context: ServiceContext) {
  const { worship, collectorEmergency } = loadDuesSettings(context.db)
  return {
    kind: currentGroupKind(context.db),
    worship,
    collectorEmergency,
    ...officerRights(context),
    /** The residents' pages are the main group's. */
    hasOwnPages: !isArisanGroupLocation(context.db),
    hasServer: !context.barrierTo('server'),
  }
}
