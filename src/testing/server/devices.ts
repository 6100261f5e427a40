/*
 * Hands out tokens, registers phones and manages join codes, all in memory. A phone first asks for
 * a token with its secret, with a join code, or with neither to start a new group; registering
 * then fills in its `device`. The `phones` list belongs to the world and is changed in place, so
 * other parts of the server see the same phones.
 */
import { randomInt, randomUUID } from 'node:crypto'
import { type Call, entryOf, type Json, type Phone, Refusal, type Routes, type World } from './routes'

/**
 * Serves twice: as the life of a join code and as the window in which wrong codes count.
 */
const CODE_LIFE_MS = 10 * 60_000
const MOST_WRONG_CODES = 5

/** Tokens, registration, and the codes with which a phone joins a group. */
export function devices({ phones, now }: World) {
  const joinCodes = new Map<string, { group: string; until: number }>()
  const wrongCodesAt = new Map<string, number[]>()
  const contacts: Json[] = []
  /** Of each group: by the code, the fingerprint of the phone that once got it. */
  const codeHolders = new Map<string, Map<string, string>>()

  // Redeems a join code for its group. Five wrong codes from one address within ten minutes block
  // the next try before its code is looked up, so a good code isn't used up by it. Blocked tries
  // aren't counted themselves.
  function groupOfCode({ body, address }: Call): string {
    const wrong = entryOf(wrongCodesAt, address, () => [])
    if (wrong.filter(at => at + CODE_LIFE_MS > now()).length >= MOST_WRONG_CODES)
      throw new Refusal(429, 'TOO_MANY_TRIES', 'Terlalu banyak kode salah. Coba lagi 10 menit lagi.')
    const invitation = joinCodes.get(String(body.code))
    // Deleted before its time is checked, so a code works once at most.
    joinCodes.delete(String(body.code))
    if (invitation && invitation.until > now()) return invitation.group
    wrong.push(now())
    throw new Refusal(403, 'CODE_INVALID', 'Kode salah atau sudah tidak berlaku. Minta kode baru.')
  }

  function phoneOfSecret({ secret, deviceFingerprint }: Json): Phone {
    const phone = phones.find(known => known.secret === secret && known.fingerprint === deviceFingerprint)
    if (!phone) throw new Refusal(401, 'SECRET_UNKNOWN', 'Server tidak mengenal HP ini lagi.')
    return phone
  }

  // A phone that comes back to the same group replaces its old entry: it keeps its `device` but
  // gets a new secret, and the old secret stops working. Its entries in other groups stay.
  function admit(fingerprint: string, group: string): Phone {
    const before = phones.findIndex(known => known.fingerprint === fingerprint && known.group === group)
    const device = before < 0 ? undefined : phones.splice(before, 1)[0].device
    const phone: Phone = { fingerprint, group, secret: randomUUID(), token: undefined, device }
    phones.push(phone)
    return phone
  }

  // Gives the wished code if it is free, otherwise the lowest free A-number: with A1 held by
  // another phone, that is A2. A code stays free for the phone that once got it and is never
  // passed on to another.
  function takeDeviceCode({ group, fingerprint }: Phone, wished: unknown): string {
    const holders = entryOf(codeHolders, group, () => new Map())
    const isFree = (code: string) => [undefined, fingerprint].includes(holders.get(code))
    let number = 1
    while (!isFree(`A${number}`)) number++
    const code = typeof wished === 'string' && wished !== '' && isFree(wished) ? wished : `A${number}`
    holders.set(code, fingerprint)
    return code
  }

  const routes: Routes = {
    'POST /api/v1/devices/token': call => {
      const { secret, code, deviceFingerprint } = call.body
      // A secret takes precedence over a code.
      const phone = secret
        ? phoneOfSecret(call.body)
        : admit(String(deviceFingerprint), code === undefined ? randomUUID() : groupOfCode(call))
      phone.token = randomUUID()
      return { token: phone.token, secret: phone.secret, group: phone.group }
    },

    'POST /api/v1/sync/register': call => {
      const phone = call.phone()
      // Registering again keeps the id; after `forget` a new one is drawn, while the code can
      // still come back through `codeHolders`.
      const deviceId = phone.device?.deviceId ?? randomUUID()
      const deviceCode = takeDeviceCode(phone, call.body.deviceCode)
      const { deviceName, locationId } = call.body
      phone.device = { deviceId, deviceCode, deviceName: String(deviceName), locationId: String(locationId) }
      return { deviceId, deviceCode }
    },

    'POST /api/v1/sync/join-code': call => {
      // The upper bound is excluded, so the number has eight digits at most; 4711 becomes
      // '00004711'.
      const code = String(randomInt(10 ** 8)).padStart(8, '0')
      joinCodes.set(code, { group: call.device().group, until: now() + CODE_LIFE_MS })
      return { code }
    },

    'POST /api/v1/devices/contacts': call => {
      // The result isn't needed; if this throws, the body isn't recorded.
      call.device()
      contacts.push(call.body)
      return {}
    },
  }

  return {
    routes,
    /** The bodies of all pushes of contacts. */
    contacts,
    // Secrets stay, so a phone can get a new token with its own.
    expireTokens() {
      for (const phone of phones) phone.token = undefined
    },
    /** The phone keeps its token, and has to register again. */
    forget(deviceCode: string) {
      for (const phone of phones) if (phone.device?.deviceCode === deviceCode) phone.device = undefined
    },
  }
}
