import type { ServiceContext } from '../core/service-context'
import { AppError, errorMessageText } from '../shared/errors'
import type { PointEntry } from '../shared/listing/map-point'
import { inOptionOrder, serviceModes } from '../shared/listing/options'
import type { RegionPick } from '../shared/listing/regions'
import { joinWithAmpersand } from '../shared/text'
import { readPointEntry } from './editor-form'
import { basePublicProfile } from './first-profile'
import { emptyPublicProfile, type PublicProfile } from './profile'
import { savePublicProfile } from './save-profile'
import { type ProfileField, type ProfileFieldError, PublicProfileValidationError } from './validation'

/** They have no customers to be found by, so set-up doesn't ask. The editor is open to them all the same. */
const directoryExcludedBusinessTypes = ['VIVOV', 'UTANG']

/** What a new store says about appearing on the map. */
export interface MapStep extends Pick<PublicProfile, 'group' | 'types' | 'serviceModes'> {
  showOnMap: boolean
  place: RegionPick | null
  point: PointEntry
}

/** The step as it begins; none for a business that isn't asked. */
export function firstMapStep(businessType: string): MapStep | null {
  if (directoryExcludedBusinessTypes.includes(businessType)) return null
  const { group, types, serviceModes } = basePublicProfile(businessType)
  return { showOnMap: true, group, types, serviceModes, place: null, point: { text: '', lastGpsFix: null } }
}

/** Refuses only what can't be left for later; so it is called before the store is created. */
export function buildWizardListing(step: MapStep): PublicProfile {
  if (!step.group)
    throw new AppError('VALIDATION', 'Pilih kategori usaha untuk peta, atau pilih "Nanti saja"')
  const { region = null, city = null, area = null, subarea = null } = step.place ?? {}
  return {
    ...emptyPublicProfile,
    listed: true,
    group: step.group,
    types: step.types,
    serviceModes: inOptionOrder(serviceModes, step.serviceModes),
    countryCode: 'ID',
    region,
    city,
    area,
    subarea,
    ...readPointEntry(step.point, 'ID'),
  }
}

/** Saves the listing of a store that exists by now, and answers what to tell its owner. It never fails. */
export function wizardListingMessage(
  context: ServiceContext,
  locationId: string,
  profile: PublicProfile,
): string {
  try {
    const issues = saveWizardListing(context, locationId, profile)
    if (issues.length === 0) return 'Toko dibuat. Usaha Anda tampil di peta Lumeka.'
    const missing = joinWithAmpersand([
      ...new Set(issues.map(({ field }) => fieldWords[field] ?? 'isian lain')),
    ])
    return `Toko dibuat. Belum tampil di peta: belum ada ${missing}. Lengkapi dari kartu "Lengkapi profil peta".`
  } catch (error) {
    return `Toko dibuat. Profil peta belum tersimpan: ${errorMessageText(error)}`
  }
}

const fieldWords: Partial<Record<ProfileField, string>> = {
  group: 'kategori',
  types: 'jenis usaha',
  countryCode: 'wilayah',
  region: 'wilayah',
  city: 'wilayah',
  area: 'wilayah',
  location: 'titik lokasi',
  serviceModes: 'cara melayani',
}

/** What isn't complete is kept unlisted. Answers what stands between it and the map. */
function saveWizardListing(
  context: ServiceContext,
  locationId: string,
  profile: PublicProfile,
): readonly ProfileFieldError[] {
  try {
    savePublicProfile(context, locationId, profile)
    return []
  } catch (error) {
    if (!(error instanceof PublicProfileValidationError)) throw error
    const stillWrong = profile.listed
      ? saveWizardListing(context, locationId, { ...profile, listed: false })
      : []
    return stillWrong.length > 0 ? stillWrong : error.errors
  }
}
