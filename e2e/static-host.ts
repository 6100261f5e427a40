/*
 * Serves a build on a free local port under one folder, reading the returned object's `build` and
 * `files` afresh at each request, so that a test can swap either while the server runs.
 */
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'

const FOLDER = '/kas/'
const types: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
}

/** The plainest of hosts, with a build in a folder of its site. A test may put another build, or file, there. */
export async function startStaticHost(build: string) {
  const site = { build, files: {} as Record<string, string> }
  const server = createServer(async (request, reply) => {
    const { pathname } = new URL(request.url!, 'http://localhost')
    // `/kas/app.js` becomes `app.js`, and a bare `/kas/` becomes `index.html`.
    const name = pathname.slice(FOLDER.length) || 'index.html'
    const content = site.files[name] ?? (await readFile(join(site.build, name)).catch(() => undefined))
    if (!pathname.startsWith(FOLDER) || content === undefined) reply.writeHead(404).end()
    else
      reply
        .writeHead(200, { 'content-type': types[extname(name)] ?? 'application/octet-stream' })
        .end(content)
  })
  // The port is known only once the server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return Object.assign(site, {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}${FOLDER}`,
    close() {
      // Kept-alive browser connections would otherwise hold the server open after `close`.
      server.closeAllConnections()
      server.close()
    },
  })
}
