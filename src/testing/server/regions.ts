/*
 * Answers three lookups: the country list, the villages of one district, and a search among a few
 * fixed places abroad. Villages are read from the division files when a call comes in, while
 * countries and foreign places are built once as the module loads. Both go through the same
 * helper, so ids derive from codes everywhere.
 */
import { readDivisions, regionIdOf } from '../../../scripts/regions-file.mjs'
import { Refusal, type Routes } from './routes'

const refOf = (code: string, name: string) => ({ id: regionIdOf(code), code, name })

const countries = [refOf('ID', 'Indonesia'), refOf('MY', 'Malaysia'), refOf('SG', 'Singapura')]

/** Of the rest of the world it knows enough to try the search. */
const abroad = [
  ['MY-14', 'Wilayah Persekutuan', 'Kuala Lumpur', 'Asia/Kuala_Lumpur'],
  ['MY-01', 'Johor', 'Johor Bahru', 'Asia/Kuala_Lumpur'],
  ['SG-01', 'Singapura Tengah', 'Singapura', 'Asia/Singapore'],
].map(([code, region, city, timezone]) => ({
  ...refOf(`${code}-1`, city),
  level: 'CITY',
  label: `${city}, ${region}`,
  region: refOf(code, region),
  timezone,
}))

/** What the phones' own data set lacks: countries, villages, places abroad. */
export function regions() {
  const routes: Routes = {
    'GET /api/geo/v1/countries': () => ({ items: countries }),

    'GET /api/geo/v1/areas/:area/subareas': ({ params }) => {
      const district = readDivisions('districts').find(({ code }) =>
        [code, regionIdOf(code)].includes(params.area),
      )
      if (!district) throw new Refusal(404, 'NOT_FOUND', 'Kecamatan tidak ditemukan.')
      // The dot ends the district's own part of the code: district 1.2 takes 1.2.3 but not 1.20.3.
      const villages = readDivisions('villages').filter(({ code }) => code.startsWith(`${district.code}.`))
      return {
        items: villages.map(({ code, name }) => ({ ...refOf(code, name), level: 'AREA', subArea: true })),
      }
    },

    'GET /api/geo/v1/search': ({ query }) => {
      const [country, typed] = [query.get('country'), query.get('q')?.toLowerCase() ?? '']
      // Without a country the prefix becomes "null-", which no code has, so the list is empty.
      const inCountry = abroad.filter(({ code }) => code.startsWith(`${country}-`))
      return { items: inCountry.filter(({ name }) => name.toLowerCase().startsWith(typed)) }
    },
  }
  return { routes }
}
