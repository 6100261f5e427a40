/* What the features of the stand-in server are made of. Nothing here may need Vite or the database. */

export type Json = Record<string, unknown>

/** A phone that has asked for a token. */
export interface Phone {
  readonly fingerprint: string
  readonly group: string
  readonly secret: string
  token: string | undefined
  /** What it registered as; none before that, and after the server forgot it. */
  device: { deviceId: string; deviceCode: string; deviceName: string; locationId: string } | undefined
}

/** What all features share. */
export interface World {
  readonly phones: Phone[]
  /** The server's clock, in milliseconds; tests move it. */
  now(): number
}

/** One request, as a route sees it. */
export interface Call {
  /** The JSON body; empty when there is none. */
  readonly body: Json
  readonly bytes: Uint8Array
  /** The parts of the path that the route names with a colon. */
  readonly params: Record<string, string>
  readonly query: URLSearchParams
  readonly headers: Headers
  /** Where the request came from. */
  readonly address: string
  /** The phone whose token the request bears; refuses without one. */
  phone(): Phone
  /** The same, and refuses a phone that isn't registered. */
  device(): Phone & { device: NonNullable<Phone['device']> }
}

/** By "METHOD /path/:part". What a route returns is sent as JSON, unless it is a `Response`. */
export type Routes = Record<string, (call: Call) => unknown>

/** Thrown by a route to say no. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    /** Further fields of the reply. */
    readonly fields: Json = {},
  ) {
    super(message)
  }
}

/** The entry of a map, made at the first asking. */
export function entryOf<K, V>(map: Map<K, V>, key: K, make: () => V): V {
  if (!map.has(key)) map.set(key, make())
  return map.get(key)!
}
