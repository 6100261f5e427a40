/*
 * Supplies the staff editor with its choices and turns the filled form into a new or changed user.
 * Loading works out how far the signed-in officer's own rights and outlets reach, and limits the
 * offered roles and outlets to that. Saving checks the form step by step, hashes the PIN once
 * everything has passed, and hands the result to the insert or the update. The two halves share
 * the form: what loading fills in is what saving expects back.
 */
import { type AppEnv, requireServiceContext, setSessionUser } from '../app/environment'
import type { AppDatabase } from '../core/database'
import { requireOwnBranchId } from '../core/device-location'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { AppError } from '../shared/errors'
import { AppIdentity } from '../shared/identity'
import type { SystemRole } from '../shared/labels/access'
import { warningOfOnlyPin } from './forgotten-pin'
import { type ActorAccess, actorAccess, holdsAll, type Outlets } from './grants'
import { listLocations, type StoreLocation } from './locations'
import { checkPinFormat, hashPinInBackground } from './pins'
import { listRoles, type RoleSummary } from './roles'
import { loadSessionUser } from './session-user'
import { saveStaffUser, updateStaffUser } from './staff'
import { validatePhoneInput, validateUsername } from './staff-fields'
import { listStaffUsers, roleDescription, type StaffSummary } from './staff-list'

/** All outlets, those that are ticked, or one. */
export type OutletMode = 'ALL' | 'SELECTED' | 'SINGLE'

/** What the staff editor holds while somebody fills it in. */
export interface StaffForm {
  name: string
  username: string
  phone: string
  roleId: string | null
  /**
   * Empty for an existing member means that the PIN stays as it is.
   */
  pin: string
  repeatedPin: string
  /** A collector without a phone gets a PIN that nobody knows. */
  noPhone: boolean
  /**
   * Read only when an existing member is saved.
   */
  active: boolean
  courier: boolean
  outletMode: OutletMode
  /**
   * Counts only in the SELECTED mode, as singleOutlet does only in SINGLE; the mode decides which
   * of them is saved.
   */
  chosenOutlets: string[]
  singleOutlet: string | null
}

/** Everything the staff editor shows, for a new member without an id. */
export function loadStaffEditor(context: ServiceContext, staffId?: string) {
  requirePermission(context, 'users.manage')
  const { db, user } = context
  // Searched among the staff that this officer may manage, so an id outside that reach gives
  // undefined and isFound becomes false.
  const staff = staffId === undefined ? undefined : listStaffUsers(context).find(({ id }) => id === staffId)
  const actor = actorAccess(context)
  const outlets = assignableLocations(db, actor)
  const roles = assignableRoles(db, actor, staff?.roleId).map(role => ({
    id: role.id,
    name: role.name,
    label: role.label,
    systemRole: role.systemRole,
    description: roleDescription(role.systemRole),
    /** Where a new member with this role works unless somebody chooses otherwise. */
    outletMode: outletModeOfNewStaff(actor, role),
  }))
  // The branch the device belongs to, which stays the proposal even while an arisan group is open.
  const here = requireOwnBranchId(db)
  const form = staffId === undefined ? newStaffForm(roles, outlets, here) : formOf(staff, here)
  return {
    form,
    isFound: staffId === undefined || staff !== undefined,
    isSelf: staffId === user.id,
    pinWarning: staffId === user.id ? warningOfOnlyPin(db, staffId) : undefined,
    roles,
    outlets: outlets.map(({ id, name, code }) => ({ id, name, code })),
    hasSeveralOutlets: hasSeveralOutlets(db),
    mayGiveAllOutlets: actor.locationScope === undefined,
    hasServer: !context.barrierTo('server'),
  }
}

const emptyForm: StaffForm = {
  name: '',
  username: '',
  phone: '',
  roleId: null,
  pin: '',
  repeatedPin: '',
  noPhone: false,
  active: true,
  courier: false,
  outletMode: 'ALL',
  chosenOutlets: [],
  singleOutlet: null,
}

type OfferedRole = { id: string; systemRole: string | null; outletMode: OutletMode }

/** Most new staff collect: the role explained first is the one to start with. */
function newStaffForm(roles: OfferedRole[], outlets: StoreLocation[], here: string): StaffForm {
  // The order of the keys in roleDescriptions matters: putting another role first changes what new
  // staff start with.
  const usual = Object.keys(AppIdentity.current.roleDescriptions)[0]
  // If the usual role is not on offer, the first offered one is taken. With no roles at all roleId
  // stays null, and saving asks for a role.
  const role = roles.find(({ systemRole }) => systemRole === usual) ?? roles.at(0)
  // With no assignable outlets the device's branch is kept, so outlets[0] is read only from a list
  // that has entries. If the list is [B, C] and the device is at A, B is proposed.
  const offersHere = outlets.length === 0 || outlets.some(({ id }) => id === here)
  return {
    ...emptyForm,
    roleId: role?.id ?? null,
    outletMode: role?.outletMode ?? 'SINGLE',
    singleOutlet: offersHere ? here : outlets[0].id,
  }
}

/**
 * Spreading emptyForm first keeps both PIN fields blank for a known member. For an id that was not
 * found the form is empty too, and isFound tells the two apart.
 */
function formOf(staff: StaffSummary | undefined, here: string): StaffForm {
  if (!staff) return { ...emptyForm, singleOutlet: here }
  const { name, username, phone, roleId, active, courier, locationIds } = staff
  return {
    ...emptyForm,
    name,
    username,
    phone: phone ?? '',
    roleId,
    active,
    courier,
    outletMode: outletModeOf(locationIds),
    chosenOutlets: [...(locationIds ?? [])],
    singleOutlet: locationIds?.[0] ?? here,
  }
}

/** The roles that the signed-in officer may give, and the one that the member has. */
function assignableRoles(db: AppDatabase, actor: ActorAccess, currentRoleId?: string): RoleSummary[] {
  // Hidden roles are not offered anew, but the member's present role stays in the list; without it
  // the editor could not show what the member has.
  const { hiddenRoles } = AppIdentity.current
  // Owners may give anything. Others may give a role only if it is not the owner's and they hold
  // every permission in it, so nobody hands out more than they have.
  const mayGive = ({ systemRole, permissions }: RoleSummary) =>
    actor.systemRole === 'OWNER' || (systemRole !== 'OWNER' && holdsAll(actor, permissions))
  return listRoles(db).filter(
    role =>
      role.id === currentRoleId || (!hiddenRoles.includes(role.systemRole as SystemRole) && mayGive(role)),
  )
}

/**
 * An undefined scope means no limit, hence the true when there is nothing to compare with.
 */
const assignableLocations = (db: AppDatabase, { locationScope }: ActorAccess): StoreLocation[] =>
  listLocations(db, { activeOnly: true }).filter(({ id }) => locationScope?.includes(id) ?? true)

/**
 * Reads the stored list back into a mode: none or an empty list is ALL, one id is SINGLE, two or
 * more are SELECTED.
 */
function outletModeOf(locationIds: Outlets): OutletMode {
  if (!locationIds?.length) return 'ALL'
  return locationIds.length === 1 ? 'SINGLE' : 'SELECTED'
}

/**
 * Owners and admins start with all outlets, but only if the officer adding them is not limited to
 * some.
 */
function outletModeOfNewStaff(actor: ActorAccess, { systemRole }: RoleSummary): OutletMode {
  const leads = systemRole === 'OWNER' || systemRole === 'ADMIN'
  return leads && actor.locationScope === undefined ? 'ALL' : 'SINGLE'
}

const hasSeveralOutlets = (db: AppDatabase): boolean => listLocations(db).length >= 2

/** Saves the editor's form, for a new member without an id. */
export async function submitStaffEditor(
  env: AppEnv,
  staffId: string | undefined,
  form: StaffForm,
  settleLeavers?: (context: ServiceContext) => void,
): Promise<void> {
  const context = requireServiceContext(env)
  requirePermission(context, 'users.manage')
  const isNew = staffId === undefined
  const role = listRoles(env.db).find(({ id }) => id === form.roleId)
  if (!role) throw new AppError('VALIDATION', 'Pilih peran')
  // With one outlet, or for an owner, there is nothing to choose; locationIds is then undefined,
  // which is not the same as the empty list for all outlets.
  const choosesOutlets = hasSeveralOutlets(env.db) && role.systemRole !== 'OWNER'
  // All three conditions count: noPhone left ticked after a change to another role has no effect,
  // and an existing member never gets a random PIN.
  const getsRandomPin = isNew && form.noPhone && role.systemRole === 'PETUGAS'
  const pin = getsRandomPin ? randomPin() : form.pin.trim()
  // A new member must have a PIN. For an existing one a blank field skips these checks, and no
  // hash is made.
  if (isNew || pin) {
    checkPinFormat(pin)
    if (!getsRandomPin && form.repeatedPin.trim() !== pin)
      throw new AppError('VALIDATION', 'Ulangi PIN tidak sama')
  }
  // The username matters for new members only; the update below does not pass it on.
  if (isNew) validateUsername(form.username)
  validatePhoneInput(form.phone)
  if (choosesOutlets && form.outletMode === 'SELECTED' && form.chosenOutlets.length === 0)
    throw new AppError('VALIDATION', 'Centang minimal satu outlet')

  // Built after the checks, so that the slow hashing does not run for a form that is refused
  // anyway.
  const input = {
    name: form.name,
    phone: form.phone,
    roleId: role.id,
    courier: form.courier,
    pin,
    pinHash: pin ? await hashPinInBackground(pin) : undefined,
    locationIds: choosesOutlets ? locationListFromAccessMode(form) : undefined,
  }
  if (isNew) {
    // Says outright that all outlets were chosen: ALL gives an empty list and true, while a group
    // with one outlet gives undefined and false.
    const allLocations = choosesOutlets && form.outletMode === 'ALL'
    saveStaffUser(context, { ...input, username: form.username, allLocations })
  } else {
    updateStaffUser(context, staffId, { ...input, active: form.active }, settleLeavers)
    // A new name or role of one's own takes effect at once.
    if (staffId === env.session?.id) setSessionUser(env, loadSessionUser(env.db, staffId))
  }
}

/** An empty list stands for all outlets. */
function locationListFromAccessMode({ outletMode, chosenOutlets, singleOutlet }: StaffForm): string[] {
  if (outletMode === 'ALL') return []
  if (outletMode === 'SELECTED') return chosenOutlets
  return singleOutlet === null ? [] : [singleOutlet]
}

/**
 * Gives six digits, within the 4–8 that the PIN check allows. The padding keeps leading zeros: a
 * remainder of 42 becomes "000042".
 */
function randomPin(): string {
  // 64 random bits are far more than a million PINs need, so the remainder favours none of them
  // noticeably.
  const [random] = crypto.getRandomValues(new BigUint64Array(1))
  return String(random % 1_000_000n).padStart(6, '0')
}
