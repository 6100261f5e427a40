import type { Json, Routes } from './routes'

interface Outlet {
  locationId: string
  listed: boolean
  profile?: Record<string, string | null>
}

/** The public map directory: takes what a business says of its outlets, and gives each listed one a page. */
export function directory() {
  const received: Json[] = []

  const routes: Routes = {
    'POST /api/v1/devices/public-profile': ({ body, phone }) => {
      phone()
      received.push(body)
      const { business, outlets } = body as { business: { name: string }; outlets: Outlet[] }
      return { results: outlets.map(outlet => resultOf(outlet, business.name)) }
    },
  }

  return {
    routes,
    /** The bodies of all pushes that arrived. */
    received,
  }
}

function resultOf({ locationId, listed, profile = {} }: Outlet, businessName: string) {
  if (!listed) return { locationId, state: 'HIDDEN', stateReason: 'NOT_LISTED' }
  return {
    locationId,
    state: 'LISTED',
    citySlug: slugOf(profile.city_name ?? ''),
    slug: slugOf(profile.public_name ?? businessName),
    warnings: profile.address ? [] : ['Alamat belum diisi'],
  }
}

const slugOf = (name: string): string => (name.toLowerCase().match(/[a-z0-9]+/g) ?? []).join('-')
