import { expect, test } from 'vitest'
import { aGroup } from '../../testing/group'
import { saveFeeCatalogEntry } from '../members/fees/fees'
import { billDays, billingWords, draftNote } from './bill-words'

const fee = { label: 'Kas', mandatory: true, prices: {}, everyMonths: 1 }

test.each([
  ['LINGKUNGAN', { payer: 'Warga', block: 'Blok' }, 'rumah'],
  ['IBADAH', { payer: 'Donatur', block: null }, 'anggota'],
] as const)('the words of the bills follow the kind of group: %s', async (kind, words, members) => {
  const { context, db } = await aGroup({ kind })
  saveFeeCatalogEntry(context, fee)
  expect(billingWords(context)).toEqual(words)
  expect(draftNote(db)).toBe(`Draf dibuat otomatis tanggal 1 untuk semua ${members} aktif.`)
})

test('nobody is promised bills where no fee is compulsory', async () => {
  const { context, db } = await aGroup({ kind: 'IBADAH' })
  saveFeeCatalogEntry(context, { ...fee, mandatory: false })
  expect([draftNote(db), billDays(db)]).toEqual([undefined, undefined])
})
