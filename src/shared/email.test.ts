import { expect, test } from 'vitest'
import { suggestEmailFix } from './email'

test.each([
  [' Sari@Gmial.com ', 'sari@gmail.com'],
  ['sari@surat.id', undefined],
  ['sari@constructor', undefined],
  ['sari@', undefined],
  ['@gmial.com', undefined],
  ['gmial.com', undefined],
])('%s: %s', (typed, meant) => expect(suggestEmailFix(typed)).toBe(meant))
