import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { compareByCodeUnits } from '../../shared/text'

/** The same text for the same value on every phone, whether it was just built or read back from its row. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([a], [b]) => compareByCodeUnits(a, b))
    .map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`)
  return `{${members.join(',')}}`
}

/** The fingerprint by which a printed report is matched with its record. */
export const canonicalJsonSha256 = (value: unknown): string =>
  bytesToHex(sha256(utf8ToBytes(canonicalJson(value))))

/** What people compare. */
export const shortFingerprint = (fingerprint: string | null): string =>
  (fingerprint ?? '').slice(0, 8).toUpperCase()
