import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'

/** Which device this is, read once at start. */
export interface DeviceIdentity {
  readonly deviceId: string
  readonly model: string
  readonly appVersion: string
  readonly platform: string
}

/** The name by which the maker's server knows the device. */
export const deviceFingerprint = (identity: DeviceIdentity): string =>
  bytesToHex(sha256(utf8ToBytes(`kvat:${identity.deviceId}`)))
