/*
 * Checks single text fields of a staff member and answers them in the form to be stored, or throws
 * a VALIDATION error with a message for the officer.
 */
import { AppError } from '../shared/errors'
import { normalizePhoneIntl } from '../shared/phones'

const LONGEST_PHONE = 30

/**
 * Applied after trimming and lower-casing, so " Joko " passes as "joko", while "jo" is too short.
 */
const usernamePattern = /^[a-z0-9._-]{3,32}$/

export const invalidPhoneMessage = 'No. HP tidak valid (contoh: 0812-3456-7890)'

export function validateStaffName(name: string): string {
  const trimmed = name.trim()
  if (trimmed === '') throw new AppError('VALIDATION', 'Nama wajib diisi')
  return trimmed
}

/** Usernames are kept and compared in lower case. */
export function validateUsername(username: string): string {
  const normalized = username.trim().toLowerCase()
  if (!usernamePattern.test(normalized))
    throw new AppError('VALIDATION', 'Username 3–32 karakter (huruf kecil, angka, . _ -)')
  return normalized
}

/** The phone as typed, or nothing. */
export function validatePhoneInput(phone: string | null | undefined): string | null {
  const trimmed = (phone ?? '').trim()
  if (trimmed === '') return null
  if (trimmed.length > LONGEST_PHONE) throw new AppError('VALIDATION', 'No. HP terlalu panjang')
  // Normalizing serves only as a test here; the number is answered as typed, apart from the outer
  // spaces.
  if (!normalizePhoneIntl(trimmed)) throw new AppError('VALIDATION', invalidPhoneMessage)
  return trimmed
}
