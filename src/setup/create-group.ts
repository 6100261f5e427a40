import { checkPinFormat, hashPinInBackground } from '../access/pins'
import { loadSessionUser } from '../access/session-user'
import { invalidPhoneMessage, validatePhoneInput, validateUsername } from '../access/staff-fields'
import { type AppEnv, requireServiceContext, setSessionUser } from '../app/environment'
import { inTransaction } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { buildWizardListing, type MapStep, wizardListingMessage } from '../listing/wizard-listing'
import { AppError } from '../shared/errors'
import type { GroupKind } from '../shared/group-kinds'
import { AppIdentity } from '../shared/identity'
import { trimToNull } from '../shared/text'
import { changeGroupKind } from './change-kind'
import { setupBusiness } from './setup-business'
import { recordTermsAcceptance } from './terms'

/** What somebody types who opens the program for the first time. */
export interface NewGroupForm {
  name: string
  address: string
  phone: string
  kind: GroupKind
  ownerName: string
  username: string
  pin: string
  pinAgain: string
  ownerPhone: string
  /** Only from a business that is asked about the map. */
  map?: MapStep | null
}

/** What is wrong with the form, by field. */
type NewGroupFaults = Partial<Record<keyof NewGroupForm, string>>

/**
 * Creates the group and signs its owner in. A refusal of the form carries `NewGroupFaults`. All is written, or
 * nothing: half a group could only be answered with "set up already". Answers what became of the listing, when one
 * was wished.
 */
export async function createGroup(env: AppEnv, form: NewGroupForm): Promise<string | undefined> {
  checkForm(form)
  const listing = form.map?.showOnMap ? buildWizardListing(form.map) : undefined
  const { name, address, phone, kind, ownerName, username, pin, ownerPhone } = form
  const business = {
    name,
    address: trimToNull(address),
    phone: trimToNull(phone),
    businessType: AppIdentity.current.businessType,
  }
  const account = {
    name: ownerName,
    username,
    pin,
    phone: ownerPhone,
    pinHash: await hashPinInBackground(pin),
  }
  const { db, deviceIdentity } = env
  const user = inTransaction(db, () => {
    const ownerId = setupBusiness(db, business, account)
    recordTermsAcceptance(db, deviceIdentity.model, ownerId)
    const owner = loadSessionUser(db, ownerId)
    changeGroupKind(requireServiceContext({ ...env, session: owner }), kind)
    return owner
  })
  setSessionUser(env, user)
  return listing && wizardListingMessage(requireServiceContext(env), requireStoreLocationId(db), listing)
}

function checkForm(form: NewGroupForm): void {
  const faults: NewGroupFaults = {
    name: form.name.trim() === '' ? 'Wajib diisi' : undefined,
    ownerName: form.ownerName.trim() === '' ? 'Wajib diisi' : undefined,
    username: refusalOf(() => validateUsername(form.username)),
    pin: refusalOf(() => checkPinFormat(form.pin)),
    pinAgain: form.pinAgain === form.pin ? undefined : 'PIN tidak sama',
    ownerPhone: refusalOf(() => validatePhoneInput(form.ownerPhone)) && invalidPhoneMessage,
  }
  const [first] = Object.values(faults).filter(fault => fault !== undefined)
  if (first) throw new AppError('VALIDATION', first, undefined, faults)
}

function refusalOf(check: () => unknown): string | undefined {
  try {
    check()
    return undefined
  } catch (error) {
    if (error instanceof AppError) return error.message
    throw error
  }
}
