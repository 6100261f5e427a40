/*
 * Tests the region lookups at two depths. The first tests call the parser and the search directly,
 * on data from the script that makes the shipped file. The later ones ask through the door of a
 * test phone, with the file, the server or the client replaced, so that loading, fallbacks and
 * error codes are covered too. The loaded data set is module state that outlives a test, so the
 * order of the tests matters where the file is read.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { buildRegionsFile } from '../../../scripts/regions-file.mjs'
import { AppIdentity, editionProfileVivov } from '../../shared/identity'
import { connect } from '../../testing/connected'
import { aPhone } from '../../testing/group'
import { ref } from '../testing'
import { parseRegionsDataset, regionPickFromEntry, searchRegionsOffline } from './dataset'

const file = buildRegionsFile()
const dataset = parseRegionsDataset(file)
/**
 * Goes on to picks, so the conversion is tested along with the search.
 */
const find = (typed: string) => searchRegionsOffline(dataset, typed).map(regionPickFromEntry)
const labels = (typed: string) => find(typed).map(({ label }) => label)

test('cities come before districts, whole names before beginnings, short names before long ones', () => {
  const found = labels('BANDUNG')
  // Both cities have "bandung" as a whole key and score 1, so the shorter name decides: 12
  // characters before 17.
  expect(found.slice(0, 2)).toEqual(['Kota Bandung, Jawa Barat', 'Kabupaten Bandung, Jawa Barat'])
  expect(found[2]).toMatch(/^Bandung, Kabupaten /)
  // This one only begins with the text and scores 101, behind the districts at 2. A missing label
  // would give -1 and fail here as well.
  expect(found.indexOf('Kabupaten Bandung Barat, Jawa Barat')).toBeGreaterThan(2)
  expect(found).toHaveLength(8)
})

// Covers accents and hyphens, an official prefix left untyped, a province, and a quotation mark
// inside a name.
test.each([
  ['tanáh-abang', 'Tanah Abang, Kota Administrasi Jakarta Pusat, Daerah Khusus Ibukota Jakarta'],
  ['jakarta selatan', 'Kota Administrasi Jakarta Selatan, Daerah Khusus Ibukota Jakarta'],
  ['yogyakarta', 'Daerah Istimewa Yogyakarta'],
  ['raas', 'Ra"as, Kabupaten Sumenep, Jawa Timur'],
])('"%s" finds %s', (typed, label) => {
  expect(labels(typed)).toContain(label)
})

test('a pick names every level above it; one letter finds nothing', () => {
  expect(find('cibiru')[0]).toMatchObject({
    region: { id: 'e29c9c180c6279b0b02abd6a', code: '32', name: 'Jawa Barat' },
    city: ref('32.73', 'Kota Bandung'),
    area: ref('32.73.25', 'Cibiru'),
    subarea: null,
  })
  // Two characters are typed, but the dot doesn't count towards the length.
  expect(find('b.')).toEqual([])
})

// Must stay the first test here that loads through the door: after an earlier success, prepare
// would answer without reading anything.
test('the file is read once, and again only after a failure', async () => {
  // The first reply parses as JSON but has an unknown format; the second is the real file.
  const replies = [Response.json({ format: 2 }), new Response(file)]
  // The file is looked for beside the assets folder of the worker, hence "/vivov/regions-id.json"
  // below.
  vi.stubGlobal('location', { href: 'https://host.example/vivov/assets/worker.js' })
  // Each read uses up a reply. A third would get undefined and fail, so the search and the labels
  // below prove that the second read is kept.
  vi.stubGlobal(
    'fetch',
    async (address: URL) => address.pathname === '/vivov/regions-id.json' && replies.shift(),
  )
  onTestFinished(() => void vi.unstubAllGlobals())
  const { ask } = await aPhone()

  await expect(ask('regions', 'prepare')).rejects.toMatchObject({
    detail: 'Error: regions-id.json: format 2 tidak dikenal',
  })
  expect(await ask('regions', 'search', 'cibiru', 'ID')).toHaveLength(1)
  // An unknown code is left out of the answer and raises no error.
  expect(await ask('regions', 'labels', ['32.73', '99'])).toEqual({ '32.73': 'Kota Bandung, Jawa Barat' })
})

test('villages, countries and places abroad come from the server, and say so without it', async () => {
  const phone = await aPhone()
  const server = connect(phone)
  const cibiru = ref('32.73.25', 'Cibiru')

  const villages = await phone.ask('regions', 'villages', cibiru)
  expect(villages.map(({ name }) => name)).toContain('Cipadung')
  // Without an id the code has to lead to the same villages.
  expect(await phone.ask('regions', 'villages', { ...cibiru, id: null })).toEqual(villages)
  expect((await phone.ask('regions', 'countries')).map(({ code }) => code)).toEqual(['MY', 'SG'])
  expect(await phone.ask('regions', 'search', ' Kuala L', 'MY')).toMatchObject([
    {
      region: { name: 'Wilayah Persekutuan' },
      city: { name: 'Kuala Lumpur' },
      timezone: 'Asia/Kuala_Lumpur',
    },
  ])

  server.off = true
  // Still an empty list with the server off: the text is too short to be sent. The villages do
  // need the server and fail.
  expect(await phone.ask('regions', 'search', 'k-', 'MY')).toEqual([])
  await expect(phone.ask('regions', 'villages', cibiru)).rejects.toMatchObject({ code: 'OFFLINE' })
})

test('books without a server of their own, as the sample’s, ask that of the build', async () => {
  const phone = await aPhone()
  connect(phone)
  // Takes over the phone's address before that is emptied two lines down, so the test server still
  // answers.
  AppIdentity.use({ ...editionProfileVivov, apiBaseAddress: phone.env.apiAccess.baseAddress })
  onTestFinished(() => AppIdentity.use(editionProfileVivov))
  Object.assign(phone.env.apiAccess, { baseAddress: '' })
  expect(await phone.ask('regions', 'countries')).toHaveLength(2)
})

test('a village found abroad brings its district along', async () => {
  const phone = await aPhone()
  const above = { region: { id: 'r', name: 'R' }, city: { id: 'c', name: 'c', officialName: 'Kota C' } }
  const village = { id: 'v', name: 'V', level: 'AREA', ...above, parentArea: { id: 'a', name: 'A' } }
  // The same record with and without the mark: first "v" is a village in district "a", then a
  // district itself, and parentArea is ignored.
  const items = [{ ...village, subArea: true }, village]
  Object.assign(phone.env.apiAccess, {
    client: { timeoutMs: 1000, send: async () => Response.json({ items }) },
  })

  expect(await phone.ask('regions', 'search', 'vv', 'MY')).toMatchObject([
    { city: { name: 'Kota C', code: '' }, area: { id: 'a' }, subarea: { id: 'v' }, label: 'V' },
    { area: { id: 'v' }, subarea: null },
  ])
})
