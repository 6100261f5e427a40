import { createKeyStore, type KeyStore } from '../platform/key-store'

/** Seals as the browser does; its keys end with it. */
export function memoryKeyStore(): KeyStore {
  const keys = new Map<string, CryptoKey>()
  return createKeyStore({
    load: async alias => keys.get(alias),
    save: async (alias, key) => void keys.set(alias, key),
  })
}
