/*
 * Keeps in memory which phone holds which record and until when, and turns other phones away with
 * 409 in the meantime. An expired claim stays in `held` until it is replaced or released, but no
 * longer blocks.
 */
import { type Call, type Phone, Refusal, type Routes, type World } from './routes'

/** Lets one phone at a time work on a record. */
export function claims({ now }: World) {
  const held = new Map<string, { phone: Phone; name: unknown; until: number }>()
  const keyOf = (call: Call) => `${call.device().group}|${call.body.key}`

  const routes: Routes = {
    'POST /api/v1/sync/claims': call => {
      const phone = call.device()
      const claim = held.get(keyOf(call))
      // The holder itself may claim again, which renews the time.
      if (claim && claim.phone !== phone && claim.until > now()) {
        const holder = { deviceCode: claim.phone.device?.deviceCode, name: claim.name }
        throw new Refusal(409, 'CLAIMED_ELSEWHERE', 'Sedang diproses di perangkat lain.', { holder })
      }
      const { holderName, ttlSeconds } = call.body
      held.set(keyOf(call), { phone, name: holderName, until: now() + Number(ttlSeconds) * 1000 })
      return {}
    },

    'POST /api/v1/sync/claims/release': call => {
      // A release by a phone that isn't the holder changes nothing and still succeeds.
      if (held.get(keyOf(call))?.phone === call.device()) held.delete(keyOf(call))
      return {}
    },
  }

  return { routes }
}
