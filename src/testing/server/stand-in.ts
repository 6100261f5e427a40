import { accounts } from './accounts'
import { claims } from './claims'
import { devices } from './devices'
import { directory } from './directory'
import { files } from './files'
import { log } from './log'
import { regions } from './regions'
import { type Call, type Json, type Phone, Refusal, type Routes, type World } from './routes'
import { services } from './services'
import { support } from './support'

/** Each feature is a file of its own: its `routes`, and what tests may see of it or do to it. */
const featuresOf = (world: World) => ({
  devices: devices(world),
  log: log(world),
  claims: claims(world),
  files: files(world),
  directory: directory(),
  regions: regions(),
  support: support(world),
  services: services(),
  accounts: accounts(),
})

/** What can happen to one call: its answer is lost or cut in half after the work was done, or it is refused. */
export type Mishap = 'drop' | 'cut' | Refusal

export type StandIn = ReturnType<typeof createStandIn>

/**
 * Speaks the protocol of docs/server.md, for tests and for trying the program out. It keeps everything in memory,
 * trusts what phones send, and is no product.
 */
export function createStandIn() {
  let aheadMs = 0
  const world: World = { phones: [], now: () => Date.now() + aheadMs }
  const features = featuresOf(world)
  const routes: Routes = Object.assign({}, ...Object.values(features).map(feature => feature.routes))
  const mishaps: { path: string; mishap: Mishap }[] = []

  function takeMishap(path: string): Mishap | undefined {
    const place = mishaps.findIndex(planned => path.includes(planned.path))
    return place < 0 ? undefined : mishaps.splice(place, 1)[0].mishap
  }

  const server = {
    ...features,
    /** While set, nobody reaches the server. */
    off: false,
    /** "METHOD /path" of every request that arrived. */
    calls: [] as string[],
    /** Awaited before each request is looked at: lets a test act between two calls of a phone. */
    before: undefined as ((call: string, request: Request) => unknown) | undefined,

    /** Lets this happen to the next call whose path holds the text. */
    spoil(path: string, mishap: Mishap): void {
      mishaps.push({ path, mishap })
    },

    passTime(seconds: number): void {
      aheadMs += seconds * 1000
    },

    /** Fails where a real request would find no server, or get no answer. */
    async answer(request: Request, address = 'local'): Promise<Response> {
      if (server.off) throw new Error('the server is off')
      const call = `${request.method} ${new URL(request.url).pathname}`
      server.calls.push(call)
      await server.before?.(call, request)
      const mishap = takeMishap(call)
      if (mishap instanceof Refusal) return refuse(mishap)
      const response = await route(routes, world, request, address)
      if (mishap === 'drop') throw new Error('the answer was lost')
      return mishap === 'cut' ? firstHalfOf(response) : response
    },
  }
  return server
}

async function route(routes: Routes, world: World, request: Request, address: string): Promise<Response> {
  const { pathname, searchParams: query } = new URL(request.url)
  const { headers, method } = request
  const bytes = new Uint8Array(await request.arrayBuffer())
  const isJson = bytes.length > 0 && headers.get('content-type')?.includes('json')
  const body: Json = isJson ? JSON.parse(new TextDecoder().decode(bytes)) : {}
  const phone = () => phoneOf(world, headers)
  const device = () => requireRegistered(phone())
  try {
    for (const [pattern, serve] of Object.entries(routes)) {
      const params = match(pattern, `${method} ${pathname}`)
      if (!params) continue
      const reply = await serve({ body, bytes, params, query, headers, address, phone, device })
      return reply instanceof Response ? reply : Response.json(reply)
    }
    throw new Refusal(404, 'NOT_FOUND', 'Alamat tidak dikenal.')
  } catch (error) {
    if (error instanceof Refusal) return refuse(error)
    throw error
  }
}

function match(pattern: string, call: string): Call['params'] | undefined {
  const found = new RegExp(`^${pattern.replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`).exec(call)
  return found ? { ...found.groups } : undefined
}

function phoneOf({ phones }: World, headers: Headers): Phone {
  const token = headers.get('authorization')?.replace('Bearer ', '')
  if (!token) throw new Refusal(401, 'UNAUTHENTICATED', 'HP ini belum dikenal server.')
  const phone = phones.find(known => known.token === token)
  if (!phone) throw new Refusal(401, 'TOKEN_EXPIRED', 'Izin HP ini di server sudah habis.')
  return phone
}

function requireRegistered(phone: Phone): ReturnType<Call['device']> {
  if (!phone.device) throw new Refusal(403, 'DEVICE_NOT_REGISTERED', 'HP ini belum terdaftar di server.')
  return phone as ReturnType<Call['device']>
}

const refuse = ({ status, code, message, fields }: Refusal) =>
  Response.json({ code, message, ...fields }, { status })

async function firstHalfOf(response: Response): Promise<Response> {
  const bytes = await response.arrayBuffer()
  return new Response(bytes.slice(0, bytes.byteLength >> 1), response)
}
