/*
 * Checks which store types a search finds and in what order, against the real catalogue, so a
 * changed label or keyword can alter the results.
 */
import { expect, test } from 'vitest'
import { searchStoreTypes } from './categories'

const found = (search: string) => searchStoreTypes(search).map(({ code }) => code)

// "Kopi-SUSÚ" becomes the words "kopi" and "susu", and each must begin a word of the same label or
// keyword.
test.each([
  ['londri', 'kinclong.laundry-kiloan'],
  ['cuci motor', 'kendaraan.cuci-kendaraan'],
  ['boba', 'makan.minuman'],
  ['Kopi-SUSÚ', 'makan.kedai-kopi'],
  ['nasi padang', 'makan.warung-makan'],
  ['dryclean', 'kinclong.laundry-satuan-dryclean'],
])('"%s" finds %s alone', (search, code) => {
  expect(found(search)).toEqual([code])
})

test('a label comes before a keyword, and that before the rest of a group with such a name', () => {
  expect(found('hewan')).toEqual([
    'hewan.pet-grooming',
    'hewan.penitipan-hewan',
    'hewan.dokter-hewan',
    'belanja.pet-shop',
  ])
  expect(found('pendidikan')).toHaveLength(8)
  expect(found('warteg padang')).toEqual([]) // two keywords of one type are no match together
})
