import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage } from 'node:http'
import { extname, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'
import type { StandIn } from './stand-in'

const contentTypes: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
}

/**
 * Puts the stand-in on a port of this machine, beside a build of the program whose server address is "/".
 * Answers the function that ends it.
 */
export async function listen(server: StandIn, port: number, build: string): Promise<() => Promise<void>> {
  const http = createServer(async (incoming, outgoing) => {
    try {
      const request = await requestOf(incoming)
      const { pathname } = new URL(request.url)
      const response = pathname.startsWith('/api/')
        ? await compressed(await server.answer(request, incoming.socket.remoteAddress), request)
        : await fileOf(build, pathname)
      // `writeHead` takes names and values in one flat list, which `flat` makes from the pairs.
      outgoing.writeHead(response.status, [...response.headers].flat())
      outgoing.end(new Uint8Array(await response.arrayBuffer()))
    } catch {
      // A failure cuts the connection instead of answering, so the client sees a network error and
      // no rejection is left unhandled.
      outgoing.destroy()
    }
  })
  // Rejects if the port is taken. Bound to the loopback address, so other machines can't connect.
  await new Promise<void>((resolve, reject) => http.on('error', reject).listen(port, '127.0.0.1', resolve))
  return () =>
    new Promise(resolve => {
      // `close` waits for open connections, and kept-alive ones could hold it up; closing them
      // next lets its callback run.
      http.close(() => resolve())
      http.closeAllConnections()
    })
}

async function requestOf(incoming: IncomingMessage): Promise<Request> {
  // An empty body is passed on as undefined, because `Request` throws when a GET or HEAD has a
  // body.
  const body = await buffer(incoming)
  return new Request(`http://${incoming.headers.host}${incoming.url}`, {
    method: incoming.method,
    headers: incoming.headers as Record<string, string>,
    body: body.length > 0 ? new Uint8Array(body) : undefined,
  })
}

async function compressed(response: Response, { headers }: Request): Promise<Response> {
  if (!response.body || !headers.get('accept-encoding')?.includes('gzip')) return response
  // The old response serves as the init, which carries its status and headers over.
  const packed = new Response(new Uint8Array(gzipSync(await response.arrayBuffer())), response)
  packed.headers.set('content-encoding', 'gzip')
  return packed
}

/** The path comes from `URL`, which has taken every ".." out of it. */
async function fileOf(folder: string, path: string): Promise<Response> {
  const file = join(folder, path === '/' ? 'index.html' : path)
  // A missing file and a folder both fail to read and end as 404.
  const bytes = await readFile(file).catch(() => undefined)
  if (!bytes) return new Response(null, { status: 404 })
  const type = contentTypes[extname(file)] ?? 'application/octet-stream'
  return new Response(new Uint8Array(bytes), { headers: { 'content-type': type } })
}
