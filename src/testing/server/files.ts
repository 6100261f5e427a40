import { type Call, Refusal, type Routes, type World } from './routes'

interface StoredFile {
  bytes: Uint8Array
  contentType: string
}

/** Photos, the QRIS picture and what residents send: bytes that don't travel in rows. */
export function files({ phones, now }: World) {
  const stored = new Map<string, StoredFile>()

  /** The three things that can be done with a file, which the call names. */
  function shelf(nameOf: (call: Call) => string) {
    const keyOf = (call: Call) => `${call.phone().group}|${nameOf(call)}`
    const missing = () => new Refusal(404, 'PHOTO_NOT_FOUND', 'Foto tidak ditemukan di server.')
    return {
      put(call: Call) {
        stored.set(keyOf(call), { bytes: call.bytes, contentType: call.headers.get('content-type') ?? '' })
        return { uploadedAt: new Date(now()).toISOString() }
      },
      get(call: Call) {
        const file = stored.get(keyOf(call))
        if (!file) throw missing()
        return new Response(file.bytes as BodyInit, { headers: { 'content-type': file.contentType } })
      },
      remove(call: Call) {
        if (!stored.delete(keyOf(call))) throw missing()
        return {}
      },
    }
  }

  const photos = shelf(({ params }) => `photos/${params.kind}/${params.id}`)
  const qris = shelf(() => 'qris')

  const routes: Routes = {
    'PUT /api/v1/photos/:kind/:id': photos.put,
    'GET /api/v1/photos/:kind/:id': photos.get,
    'DELETE /api/v1/photos/:kind/:id': photos.remove,
    'PUT /api/v1/vivov/qris': qris.put,
    'DELETE /api/v1/vivov/qris': qris.remove,
    'GET /api/v1/vivov/link-files/:id': shelf(({ params }) => `link-files/${params.id}`).get,
    'GET /api/store/track/v1/config': () => ({ publicBaseUrl: 'https://warga.lumeka.example/' }),
  }

  return {
    routes,
    /** By a name such as "qris" or "photos/vivov/" and the id. */
    find: (name: string, group = phones[0].group) => stored.get(`${group}|${name}`),
    /** Takes a file as a resident's page does. */
    addLinkFile(id: string, bytes: Uint8Array, group = phones[0].group): void {
      stored.set(`${group}|link-files/${id}`, { bytes, contentType: 'image/jpeg' })
    },
  }
}
