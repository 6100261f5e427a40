/*
 * Two tables of who may call what. The grants for `listing` range from everybody down to the
 * owner; those for `regions` are open to everybody, and each entry there brings its own arguments.
 */
import { everybody, owner, type Rights, signedIn } from './askers'

/**
 * `priceCandidates` spells out its roles as a list, while the other entries take a constant from
 * `askers`.
 */
export const listing: Rights<'listing'> = {
  mapStep: { may: everybody, args: () => [] },
  tile: { may: signedIn, args: () => [] },
  editor: { may: owner },
  save: { may: owner },
  publish: { may: signedIn, args: () => [] },
  confirmReview: { may: owner },
  decidePoint: { may: owner },
  priceCandidates: { may: ['treasurer', 'chair', 'owner'], args: () => [] },
  showPrices: { may: owner },
  showTopPrices: { may: owner, args: () => [] },
}

/** Nothing in it is the group's. */
export const regions: Rights<'regions'> = {
  prepare: { may: everybody, args: () => [] },
  search: { may: everybody, args: () => ['Bandung', 'ID'] },
  labels: { may: everybody, args: () => [['32']] },
  countries: { may: everybody, args: () => [] },
  villages: { may: everybody, args: () => [{ id: null, code: '32.73.25', name: 'Cibiru' }] },
}
