import type { AppEnv } from '../app/environment'
import { createStandIn, type StandIn } from './server/stand-in'

/** Lets a phone reach a stand-in server, a new one unless it is given. No socket is opened. */
export function connect({ env }: { env: AppEnv }, server: StandIn = createStandIn()): StandIn {
  const send: typeof fetch = (address, init) => server.answer(new Request(address, init))
  Object.assign(env.apiAccess, { client: { timeoutMs: 1000, send } })
  return server
}
