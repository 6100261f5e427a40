import type { SealedValues } from '../platform/device-values'
import { parseJsonObject } from '../shared/json'

/**
 * What the server gave this device to prove itself. It never lies in the database, whose copies travel: it is
 * sealed among the values of this device, or kept in memory where the device has no key store.
 */
export interface ServerCredential {
  record: Record<string, unknown>
  /** Keeps what the server gave, in place of the old. */
  save(record: Record<string, unknown>): Promise<void>
  /** Asks the server for a new token; set by whoever registers the device. */
  renew?: () => Promise<void>
}

const KEY = 'server_account'

export async function openServerCredential(secrets: SealedValues): Promise<ServerCredential> {
  const credential: ServerCredential = {
    record: parseJsonObject(await secrets.get(KEY)) ?? {},
    save(record) {
      credential.record = record
      return secrets.put(KEY, JSON.stringify(record))
    },
  }
  return credential
}
