import { listen } from '../src/testing/server/listen'
import { createStandIn, type StandIn } from '../src/testing/server/stand-in'
import { buildWithServer, port } from './builds'
import { test as base } from './phone'

/**
 * For journeys that need the server: each has a stand-in of its own, which also serves the build that points at it.
 * Other journeys get the build without a server.
 */
export const test = base.extend<{ server: StandIn }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads from the pattern what a fixture needs
  server: ({}, use) => use(createStandIn()),
  baseURL: async ({ server }, use, { parallelIndex }) => {
    const ownPort = port + 1 + parallelIndex
    const close = await listen(server, ownPort, buildWithServer)
    await use(`http://127.0.0.1:${ownPort}`)
    await close()
  },
})
