/** Wraps secrets under keys that never leave the device; each alias has a key of its own. */
export interface KeyStore {
  wrap(alias: string, bytes: Uint8Array): Promise<Uint8Array>
  /** Fails when the bytes were not wrapped here under this alias. */
  unwrap(alias: string, wrapped: Uint8Array): Promise<Uint8Array>
}

/** Where the keys lie. */
export interface KeyCabinet {
  load(alias: string): Promise<CryptoKey | undefined>
  save(alias: string, key: CryptoKey): Promise<void>
}

/**
 * Wrapped bytes begin with the IV, and unwrap cuts at the same length: changing it would make
 * stored secrets unreadable.
 */
const IV_BYTES = 12

export function createKeyStore(cabinet: KeyCabinet): KeyStore {
  // Holds promises, so that two simultaneous calls for a new alias share one key. Otherwise each
  // could make its own, and the later save would replace a key already used.
  const keys = new Map<string, Promise<CryptoKey>>()

  async function loadOrMake(alias: string): Promise<CryptoKey> {
    const kept = await cabinet.load(alias)
    if (kept) return kept
    // "false" makes the key non-extractable: scripts can use it but not export its bytes, while
    // IndexedDB can still store the object.
    const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
      'encrypt',
      'decrypt',
    ])
    // Saved before anyone gets it, so nothing is encrypted with a key that could not be kept.
    await cabinet.save(alias, made)
    return made
  }

  function keyOf(alias: string): Promise<CryptoKey> {
    let key = keys.get(alias)
    if (!key) {
      key = loadOrMake(alias)
      keys.set(alias, key)
      // A failure is forgotten, so the next call tries again; the present caller still receives
      // the rejection.
      key.catch(() => keys.delete(alias))
    }
    return key
  }

  // The alias is authenticated with the data: unwrapping under another alias fails, whatever the
  // key.
  const cipher = (alias: string, iv: Uint8Array) =>
    ({ name: 'AES-GCM', iv, additionalData: new TextEncoder().encode(alias) }) as AesGcmParams

  return {
    async wrap(alias, bytes) {
      // AES-GCM must not meet the same IV twice under one key, so each wrap draws a new one.
      const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES))
      const sealed = await crypto.subtle.encrypt(cipher(alias, iv), await keyOf(alias), bytes as BufferSource)
      // The ciphertext includes a 16-byte tag: a 5-byte secret gives 12 + 5 + 16 = 33 bytes.
      const wrapped = new Uint8Array(IV_BYTES + sealed.byteLength)
      wrapped.set(iv)
      wrapped.set(new Uint8Array(sealed), IV_BYTES)
      return wrapped
    },
    async unwrap(alias, wrapped) {
      const iv = wrapped.subarray(0, IV_BYTES)
      const sealed = wrapped.subarray(IV_BYTES) as BufferSource
      return new Uint8Array(await crypto.subtle.decrypt(cipher(alias, iv), await keyOf(alias), sealed))
    },
  }
}

/** The browser's key store, or nothing where it keeps no keys: secrets then stay in memory. */
export async function openKeyStore(): Promise<KeyStore | undefined> {
  if (!globalThis.crypto?.subtle || !globalThis.indexedDB) return undefined
  return openKeyDatabase().then(createKeyStore, () => undefined)
}

async function openKeyDatabase(): Promise<KeyCabinet> {
  const opening = indexedDB.open('lumeka-keys', 1)
  opening.onupgradeneeded = () => opening.result.createObjectStore('keys')
  const db = await answerOf(opening)
  // Each request gets its own transaction, because IndexedDB ends one that has no request pending.
  const store = (mode: IDBTransactionMode) => db.transaction('keys', mode).objectStore('keys')
  return {
    load: alias => answerOf<CryptoKey | undefined>(store('readonly').get(alias)),
    save: async (alias, key) => void (await answerOf(store('readwrite').put(key, alias))),
  }
}

function answerOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}
