import { hash, hashSync } from 'bcryptjs'
import { AppError } from '../shared/errors'

/** What making a new hash costs; older hashes keep the cost that is written in them. */
const COST = 10
const LONGEST_KEY = 72

const staffPinPattern = /^\d{4,8}$/

export function checkPinFormat(pin: string): void {
  if (!staffPinPattern.test(pin)) throw new AppError('VALIDATION', 'PIN harus 4–8 digit angka')
}

export const hashPin = (pin: string): string => hashSync(pin, COST)

/** A stored text that is no hash counts as a wrong PIN. */
export function verifyPin(pin: string, storedHash: string): boolean {
  if (pin.length > LONGEST_KEY) return false
  try {
    return hashSync(pin, storedHash) === storedHash
  } catch {
    return false
  }
}

/** Hashing and checking that give way to the worker's other questions. */
export const hashPinInBackground = (pin: string): Promise<string> => hash(pin, COST)

export async function verifyPinInBackground(pin: string, storedHash: string): Promise<boolean> {
  if (pin.length > LONGEST_KEY) return false
  return hash(pin, storedHash).then(
    computed => computed === storedHash,
    () => false,
  )
}
