/*
 * Switches a group to another kind in one transaction: it saves the kind, tops up the collector
 * role and seeds the default classes and funds of that kind for the current location.
 */
import { topUpCollectorRolePermissions } from '../access/roles'
import { editionConfig } from '../core/config'
import { inTransaction } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { seedDefaultFunds } from '../dues/ledger/funds'
import { seedDefaultMemberClasses } from '../dues/members/fees/classes'
import { isArisanGroupLocation } from '../group/group-kind'
import { saveDuesSettings } from '../group/settings'
import { newInvalidError } from '../shared/errors'
import { isGroupKind } from '../shared/group-kinds'

/** Data of the old kind stay: a group may change its mind at any time, and back. */
export function changeGroupKind(context: ServiceContext, kind: string): void {
  requirePermission(context, 'settings.manage')
  const { db } = context
  if (!isGroupKind(kind)) throw newInvalidError('Jenis kelompok tidak dikenal')
  inTransaction(db, () => {
    // At the arisan's own location the kind isn't saved, as that would turn the whole group into
    // an arisan. ARISAN passes there and goes on to the seeding; anything else is refused.
    if (!isArisanGroupLocation(db)) saveDuesSettings(db, { groupKind: kind })
    else if (kind !== 'ARISAN') throw newInvalidError(editionConfig.messages.ARISAN_KIND)
    topUpCollectorRolePermissions(db)
    const locationId = requireStoreLocationId(db)
    seedDefaultMemberClasses(db, locationId, kind)
    seedDefaultFunds(db, locationId, kind)
  })
}
