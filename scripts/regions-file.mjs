import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

const require = createRequire(import.meta.url)
const fileName = 'regions-id.json'

/** Phones and server name a division alike, because its id follows from its code. */
export const regionIdOf = code => createHash('sha256').update(code).digest('hex').slice(0, 24)

/**
 * One level of Indonesia's divisions. The package's tables are read directly: its own reader asks for a newer Node.
 * @param {'provinces' | 'regencies' | 'districts' | 'villages'} table
 */
export function readDivisions(table) {
  const text = readFileSync(require.resolve(`idn-area-data/data/${table}.csv`), 'utf8')
  return [...text.matchAll(/^([\d.]+),(?:[\d.]+,)?(?:"(.*)"|(.+))$/gm)].map(([, code, quoted, plain]) => ({
    code,
    name: quoted?.replaceAll('""', '"') ?? plain,
  }))
}

/** Nobody types the rank before a name: "Kabupaten Bandung" is also found as "bandung". */
const rank = /^(Kabupaten|Kota|Daerah Khusus Ibukota|Daerah Istimewa) (Administrasi )?/

function entryOf({ code, name }) {
  const entry = [regionIdOf(code), code, name]
  if (!rank.test(name)) return entry
  const bareName = name.replace(rank, '').toLowerCase()
  return [...entry, null, [bareName.replace(/[^a-z0-9]/g, '')]]
}

/** The text of the file that `src/listing/regions/dataset.ts` reads. */
export function buildRegionsFile() {
  const { version } = require('idn-area-data/package.json')
  return JSON.stringify({
    format: 1,
    datasetVersion: version,
    source: `npm package idn-area-data ${version}`,
    licence: 'Open Database License (ODbL) 1.0, https://opendatacommons.org/licenses/odbl/1-0/',
    country: { id: regionIdOf('ID'), code: 'ID', name: 'Indonesia' },
    regions: readDivisions('provinces').map(entryOf),
    cities: readDivisions('regencies').map(entryOf),
    // A district called "Kota Baru" has no rank in its name.
    areas: readDivisions('districts').map(({ code, name }) => [regionIdOf(code), code, name]),
  })
}

/**
 * Puts the file beside the page, in a build and in the development server.
 * @returns {import('vite').Plugin}
 */
export const regionsFile = () => ({
  name: 'regions-file',
  generateBundle() {
    this.emitFile({ type: 'asset', fileName, source: buildRegionsFile() })
  },
  configureServer(server) {
    server.middlewares.use((request, response, next) =>
      request.url?.endsWith(`/${fileName}`) ? response.end(buildRegionsFile()) : next(),
    )
  },
})
