/*
 * Gathers the operations of the public listing in one object, under the names by which callers ask
 * for them. Plain `read` and `write` entries take handlers that begin with a service context; the
 * `open` ones are handed the environment instead and see to their own preconditions.
 */
import { read, write } from '../app/door'
import { requireServiceContext } from '../app/environment'
import { missingServer } from '../core/api-client'
import { AppIdentity } from '../shared/identity'
import { loadPublicProfileEditorSeed } from './answers/editor'
import { loadListingTile } from './answers/tile'
import { saveEditorProfile } from './editor-form'
import { decidePendingPoint } from './pending-point'
import { listPublicPriceCandidates, savePublicPriceList, topSellingItemIds } from './public-prices'
import { pushDuePublicProfile } from './push/push'
import { confirmPublicProfileConsent } from './save-profile'
import { firstMapStep } from './wizard-listing'

/**
 * Two entries end in `savePublicPriceList`: `showPrices` gets its items from the caller,
 * `showTopPrices` works them out within the same write.
 */
export const listing = {
  /** Of the form that creates a store. */
  mapStep: read.open(({ apiAccess }) =>
    missingServer(apiAccess) ? null : firstMapStep(AppIdentity.current.businessType),
  ),

  tile: read(loadListingTile),
  editor: read(loadPublicProfileEditorSeed),
  save: write(saveEditorProfile),
  /** Sends what was saved now, and not with the next minute's jobs. */
  publish: write.open(env => {
    // Called for its demand alone; the push itself needs no more than the API access.
    requireServiceContext(env)
    return pushDuePublicProfile(env.apiAccess)
  }),
  confirmReview: write(confirmPublicProfileConsent),
  decidePoint: write(decidePendingPoint),

  priceCandidates: read(listPublicPriceCandidates),
  showPrices: write(savePublicPriceList),
  showTopPrices: write(context => savePublicPriceList(context, topSellingItemIds(context))),
}
