/*
 * Pins down which errors the validator gives, and in which order, for an empty profile and for the
 * café with some fields changed. In the table, the first item of a row is the change and the
 * strings after it are the expected errors. A row without strings must pass, and since whole lists
 * are compared, a surplus error fails the test too.
 */
import { expect, test } from 'vitest'
import { emptyPublicProfile, type PublicProfile } from './profile'
import { cafe, ref } from './testing'
import { validatePublicProfile } from './validation'

test('an empty profile may be stored; listed, it is told all that it lacks, in the order of the form', () => {
  // Not being listed, the empty profile skips the checks for missing fields.
  expect(validatePublicProfile(emptyPublicProfile)).toEqual([])
  const errors = validatePublicProfile({ ...emptyPublicProfile, listed: true }, 'WAREHOUSE')
  expect(errors.map(({ field, message }) => `${field}: ${message}`)).toEqual([
    'listed: Outlet gudang tidak bisa ditampilkan di peta',
    'group: Pilih kategori usaha',
    'types: Pilih minimal satu jenis usaha',
    'serviceModes: Pilih minimal satu cara melayani',
    'countryCode: Pilih negara',
    'region: Pilih provinsi',
    'city: Pilih kabupaten/kota',
    'area: Pilih kecamatan',
    'location: Isi titik lokasi outlet',
  ])
})

/**
 * With both coordinates null there is no point at all; with just one null it is a half point,
 * which is another error.
 */
const noPoint = { latitudeE6: null, longitudeE6: null }
/**
 * Abroad a listed outlet needs only the first two region levels, so the missing area is no error.
 */
const abroad = { countryCode: 'MY', area: null }

// Several rows sit on a border. The 80 emoji take 160 code units but count as 80 letters once the
// blanks are trimmed, so only the description is too long. The malformed area '3', given twice, is
// INVALID twice and not DUPLICATE. Latitude 48_000_000 passes because the Indonesian box is not
// asked about abroad.
test.each<[Partial<PublicProfile>, ...string[]]>([
  [{ group: 'x' }, 'group UNKNOWN'],
  [{ types: ['belanja.minimarket', 'x'] }, 'types NOT_IN_GROUP', 'types UNKNOWN'],
  [
    { extraTypes: ['makan.kafe', 'makan.restoran', 'inap.kos'] },
    'extraTypes TOO_MANY',
    'extraTypes DUPLICATE',
    'extraTypes SAME_GROUP',
  ],
  [{ name: ` ${'😀'.repeat(80)} `, description: 'x'.repeat(161) }, 'description TOO_LONG'],
  [{ amenities: ['AC', 'AC', 'POOL'] }, 'amenities DUPLICATE', 'amenities UNKNOWN'],
  [{ classFormats: ['PRIVATE'] }, 'classFormats NOT_EDUCATION'],
  [{ classFormats: ['PRIVATE'], extraTypes: ['belajar.les-musik'], serviceRadiusM: 200_000 }],
  [{ serviceRadiusM: 0 }, 'serviceRadiusM INVALID'],
  [
    { serviceAreas: ['32.73', '32.73', '3', '3'] },
    'serviceAreas DUPLICATE',
    'serviceAreas INVALID',
    'serviceAreas INVALID',
  ],
  [{ city: ref('32.04', 'Kabupaten Bandung') }, 'area PARENT_MISMATCH'],
  [{ subarea: ref('32.73.25.1', '') }, 'subarea INVALID', 'subarea REQUIRED'],
  [{ region: { id: 'ABC', code: '32', name: '' } }, 'region INVALID'],
  [{ region: { id: null, code: '32', name: 'Jawa Barat' }, postalCode: '40614' }],
  [{ ...abroad, postalCode: '50-450', latitudeE6: 48_000_000, serviceAreas: [cafe.city!.id!] }],
  [{ ...abroad, city: null, area: cafe.area }, 'city REQUIRED', 'area PARENT_MISMATCH'],
  [{ ...abroad, city: { ...cafe.city!, id: null }, postalCode: '-5' }, 'city INVALID', 'postalCode INVALID'],
  [{ postalCode: '4061' }, 'postalCode INVALID'],
  [{ ...noPoint, serviceModes: ['ONLINE'] }],
  [{ ...noPoint, serviceModes: ['ONLINE', 'DELIVERY'] }, 'location REQUIRED'],
  [{ longitudeE6: null }, 'location HALF_POINT'],
  [{ latitudeE6: 91_000_000, locationSource: '' }, 'location OUT_OF_RANGE', 'locationSource UNKNOWN'],
  [
    { latitudeE6: 13_000_000, locationAccuracyM: -1 },
    'location OUTSIDE_INDONESIA',
    'locationAccuracyM INVALID',
  ],
  [{ whatsapp: '0060 12-3456 7890', social: { instagram: `@${'a'.repeat(30)}`, website: 'HTTP://a.id' } }],
  [
    { whatsapp: '+62 81234', social: { tiktok: 'a b', website: 'a.id' } },
    'whatsapp INVALID',
    'social INVALID',
    'social INVALID',
  ],
  [{ tempClosedUntil: '2028-02-29', timezone: 'America/Argentina/Buenos_Aires' }],
  [{ tempClosedUntil: '2026-02-29', timezone: 'GMT+7' }, 'tempClosedUntil INVALID', 'timezone INVALID'],
])('%j', (changes, ...expected) => {
  // The spread replaces whole fields, so a row that changes `region` or `social` must give the
  // full object.
  const errors = validatePublicProfile({ ...cafe, ...changes })
  expect(errors.map(({ field, code }) => `${field} ${code}`)).toEqual(expected)
})
