/** One administrative division: province, city or regency, district or village. */
export interface RegionRef {
  id: string | null
  /** In Indonesia "32", "32.73", "32.73.01" and "32.73.01.1001". */
  code: string
  name: string
}

/** Where something lies, from the province down. */
export interface RegionLevels {
  region: RegionRef | null
  city: RegionRef | null
  area: RegionRef | null
  subarea: RegionRef | null
}

export const regionLevels = ['region', 'city', 'area', 'subarea'] as const

export const noRegions: RegionLevels = { region: null, city: null, area: null, subarea: null }

/** What a search finds. */
export interface RegionPick extends RegionLevels {
  /** Known only of what the server found. */
  timezone: string | null
  label: string
}

export const isIndonesiaCountry = (countryCode: string | null | undefined): boolean =>
  !countryCode || countryCode === 'ID'

const accented = 'àáâãäåāăąçćĉċčďèéêëēĕėęěĝğġģĥìíîïĩīĭįĵķĺļľŀñńņňòóôõöōŏőŕŗřśŝşšţťùúûüũūŭůűųŵýÿŷźżž'
const plain = 'aaaaaaaaacccccdeeeeeeeeegggghiiiiiiiijkllllnnnnoooooooorrrssssttuuuuuuuuuuwyyyzzz'

/** Of lower-case letters. */
export const stripDiacritics = (text: string): string =>
  text.replace(/[\u0300-\u036f]/g, '').replace(/[à-ž]/g, letter => plain[accented.indexOf(letter)] ?? letter)

/** "Tanah Abang" and "tanáh-abang" both give "tanahabang". */
export const foldRegionText = (text: string): string =>
  stripDiacritics(text.toLowerCase()).replace(/[^\p{L}\p{N}]/gu, '')

/** Whether a folded text is worth a search. */
export const isSearchable = (folded: string): boolean => folded.length >= 2 && folded.length <= 60
