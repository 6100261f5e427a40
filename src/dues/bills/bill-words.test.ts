import { expect, test } from 'vitest'
import { aGroup } from '../../testing/group'
import { saveFeeCatalogEntry } from '../members/fees/fees'
import { billDays, billingWords } from './bill-words'

const fee = { label: 'Kas', mandatory: true, prices: {}, everyMonths: 1 }

test('the words of the bills follow the kind of group', async () => {
  const neighbourhood = await aGroup()
  saveFeeCatalogEntry(neighbourhood.context, fee)
  expect(billingWords(neighbourhood.context)).toEqual({
    payer: 'Warga',
    block: 'Blok',
    draftNote: 'Draf dibuat otomatis tanggal 1 untuk semua rumah aktif.',
  })
  const mosque = await aGroup({ kind: 'IBADAH' })
  saveFeeCatalogEntry(mosque.context, fee)
  expect(billingWords(mosque.context)).toEqual({
    payer: 'Donatur',
    block: null,
    draftNote: 'Draf dibuat otomatis tanggal 1 untuk semua anggota aktif.',
  })
})

test('nobody is promised bills where no fee is compulsory', async () => {
  const { context, db } = await aGroup({ kind: 'IBADAH' })
  saveFeeCatalogEntry(context, { ...fee, mandatory: false })
  expect([billingWords(context).draftNote, billDays(db)]).toEqual([undefined, undefined])
})
