import { editionConfig } from '../../../core/config'
import type { ServiceContext } from '../../../core/service-context'
import { currentGroupKind, isArisanGroupLocation } from '../../../group/group-kind'
import { officerRights } from '../../../group/rights'
import { loadDuesSettings } from '../../../group/settings'

/** What the settings page needs to know who may do what on it. */
export function loadSettingsPage(context: ServiceContext) {
  const { worship, collectorEmergency } = loadDuesSettings(context.db)
  const isMainGroup = !isArisanGroupLocation(context.db)
  return {
    kind: currentGroupKind(context.db),
    worship,
    collectorEmergency,
    ...officerRights(context),
    /** Address, due day and the residents' pages are the main group's. */
    isMainGroup,
    /** Why its kind can't be changed. */
    fixedKind: isMainGroup ? undefined : editionConfig.messages.ARISAN_KIND,
    hasServer: !context.barrierTo('server'),
  }
}
