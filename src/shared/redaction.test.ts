/*
 * Runs sample log lines through `redactDiagnosticText` and compares the whole result, so a case
 * also fails when a rule takes too much.
 */
import { expect, test } from 'vitest'
import { redactDiagnosticText } from './redaction'

// The long tokens sit right at the limits: 32 hex digits, and 5 × 8 = 40 mixed characters. 'users'
// stays because single quotes are blackened only around text with a blank in it. Document numbers
// survive because their alternative is tried before the one for phones.
test.each([
  ['telepon 0812-3456-7890 salah', 'telepon <angka> salah'],
  ['telepon +62 (812) 3456 7890', 'telepon <angka>'],
  ['INV-20250305-0001 dan KW-A1-20250305-000123', 'INV-20250305-0001 dan KW-A1-20250305-000123'],
  ['authorization: bearer abc.DEF-123', 'authorization: Bearer <token>'],
  ['token eyJhbGci.eyJzdWIi.c2ln ditolak', 'token <token> ditolak'],
  ['kunci 0123456789abcdef0123456789ABCDEF', 'kunci <token>'],
  [`kunci ${'aB3_-'.repeat(8)}`, 'kunci <token>'],
  ['GET /warga?nama=Budi+S&kode[]=A-7#atas', 'GET /warga?nama=…&kode[]=…#atas'],
  ['no such column "Budi" near “Siti”', 'no such column "…" near “…”'],
  ["nama 'Budi Santoso' pada 'users'", "nama '…' pada 'users'"],
  ['surat ke budi.s+kas@surel.example.id gagal', 'surat ke <email> gagal'],
  ['rumah di Jl. Melati No 5, RT 3', 'rumah di <alamat>, RT 3'],
  ['open C:\\Users\\Budi Santoso\\kas.db', 'open ~\\kas.db'],
  ['open /home/budi/kas.db', 'open ~/kas.db'],
  ['open /storage/emulated/0/bukti.jpg gagal', 'open <berkas> gagal'],
])('%s', (text, redacted) => {
  expect(redactDiagnosticText(text)).toBe(redacted)
})
