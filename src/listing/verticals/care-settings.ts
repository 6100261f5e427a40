/*
 * Turns a salon's stored settings, whatever their shape, into an object with all its fields filled
 * in. Each field has its own reader, so a bad value costs only itself. The catalog serves twice:
 * its keys are the service codes accepted here, and its values are the directory types they stand
 * for.
 */
import { asJsonObject } from '../../shared/json'
import { isWholeBetween, wholeOr } from '../../shared/numbers'
import { isBoolean, normalizeCategories, oneOf, selectedCodes, shortTexts } from './tolerant'

/** What a salon can offer, and the directory's types for it. */
export const careServiceTypeCatalog = {
  HAIR: ['cakep.barbershop', 'cakep.salon'],
  SPA: ['cakep.spa-pijat', 'cakep.refleksi', 'cakep.bekam', 'cakep.baby-spa'],
  NAIL: ['cakep.nail-art'],
  FACE: ['cakep.skincare-facial'],
  LASH_BROW: ['cakep.eyelash-extension', 'cakep.brow-lamination'],
  WAXING: ['cakep.waxing'],
  BODY: ['cakep.spa-pijat'],
  POSTURE: ['cakep.postur-stretching'],
  EAR: ['cakep.spa-pijat'],
  MUA: ['cakep.mua', 'cakep.henna'],
  MEN: ['cakep.barbershop'],
}

/**
 * Null is a valid choice and is kept as a flag, while a missing kind is undefined and gets
 * dropped.
 */
const resourceKinds: unknown[] = [null, 'ROOM', 'BED', 'CHAIR', 'TABLE']

export function normalizeCareSettings(value: unknown) {
  const stored = asJsonObject(value)
  return {
    serviceTypes: selectedCodes(stored.serviceTypes, careServiceTypeCatalog),
    levels: shortTexts(stored.levels, 30).slice(0, 3),
    categories: normalizeCategories(stored.categories, careServiceTypeCatalog, {
      resourceKind: kind => resourceKinds.includes(kind),
      healthNote: isBoolean,
      consent: isBoolean,
      colorFormula: isBoolean,
      photos: isBoolean,
      // In basis points, so 10_000 is 100 %. A value of 10_001 is left out of the flags, not
      // replaced by a default.
      depositBps: bps => isWholeBetween(bps, 0, 10_000),
      event: isBoolean,
      team: isBoolean,
      walkIn: isBoolean,
      homeVisit: isBoolean,
      levelPrice: isBoolean,
    }),
    lateToleranceMin: wholeOr(stored.lateToleranceMin, 0, 120, 15),
    staffMayBook: stored.staffMayBook === true,
    home: oneOf(stored.home, ['AUTO', 'QUEUE', 'APPOINTMENTS']),
  }
}
