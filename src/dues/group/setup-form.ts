import { editionConfig } from '../../core/config'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { listFeeCatalog } from '../members/fees'
import { isGroupSetUp } from './first-setup'
import { currentGroupKind } from './group-kind'
import { homeTitle } from './group-name'
import { loadDuesSettings, todayKeyInZone } from './settings'

/** What the set-up offers this group. */
export function loadSetupForm(context: ServiceContext) {
  const { db } = context
  const kind = currentGroupKind(db)
  const templates = editionConfig.feeTemplates[kind]
  // A fee that the group has is changed on its own page: the template would take it back to its first prices.
  const used = new Set(listFeeCatalog(db).map(({ code }) => code))
  const [firstClass] = editionConfig.defaultClasses[kind]
  return {
    kind,
    /** A group that is set up adds what it lacks; its houses would be refused as registered. */
    isFirst: !isGroupSetUp(db),
    groupName: homeTitle(db),
    takesFees: templates.length > 0,
    firstClass: { code: firstClass.code, name: firstClass.name },
    templates: templates.filter(({ code }) => !used.has(code)),
    currentMonth: todayKeyInZone(db).slice(0, 7),
    dueDay: loadDuesSettings(db).dueDay,
    maySetPayments: hasPermission(context, 'settings.manage'),
  }
}
