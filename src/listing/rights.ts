import { queryOne } from '../core/database'
import { hasSeveralStoreLocations } from '../core/device-location'
import { hasPermission, type ServiceContext, userLocationScope } from '../core/service-context'
import { AppError } from '../shared/errors'

/** Why this officer may not change the outlet's public profile; nothing when they may. */
export function publicProfileEditDenial(context: ServiceContext, locationId: string): string | undefined {
  const { db, user } = context
  const scope = userLocationScope(db, user.id)
  if (scope && !scope.includes(locationId)) return 'Outlet ini di luar akses Anda'
  const role = userSystemRole(context)
  const allowed =
    role === 'OWNER' ||
    role === 'MANAGER' ||
    hasPermission(context, 'branches.manage') ||
    (hasPermission(context, 'settings.manage') && !hasSeveralStoreLocations(db))
  return allowed ? undefined : 'Hanya Pemilik, Admin, atau Manajer outlet ini yang dapat mengubah profil peta'
}

/** Whoever edits may take an outlet off the map; to publish it is the owner's consent to give. */
export const listingSwitchDenial = (context: ServiceContext, wasListed: boolean): string | undefined =>
  wasListed || userSystemRole(context) === 'OWNER'
    ? undefined
    : 'Hanya Pemilik yang bisa menyalakan "Tampilkan di peta Lumeka"'

export function refuseWith(denial: string | undefined): void {
  if (denial) throw new AppError('FORBIDDEN', denial)
}

const userSystemRole = ({ db, user }: ServiceContext) =>
  queryOne<{ system_role: string | null }>(
    db,
    'SELECT r.system_role FROM users u JOIN roles r ON r.id = u.role_id WHERE u.id = ?',
    [user.id],
  )?.system_role
