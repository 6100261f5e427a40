import { expect, test } from 'vitest'
import { aGroup } from '../../testing/group'
import { billingWords } from './bill-words'

test('the words of the bills follow the kind of group', async () => {
  expect(billingWords((await aGroup()).context)).toEqual({
    payer: 'Warga',
    block: 'Blok',
    draftNote: 'Draf dibuat otomatis tanggal 1 untuk semua rumah aktif.',
  })
  expect(billingWords((await aGroup({ kind: 'IBADAH' })).context)).toEqual({
    payer: 'Donatur',
    block: null,
    draftNote: 'Draf dibuat otomatis tanggal 1 untuk semua anggota aktif.',
  })
})
