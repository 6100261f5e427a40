import { storeCategoryTable } from './category-table'
import { stripDiacritics } from './regions'

export interface StoreType {
  /** "makan.kafe" */
  code: string
  group: string
  label: string
  icon: string
  keywords: readonly string[]
}

export interface StoreGroup {
  code: string
  label: string
  icon: string
  types: readonly StoreType[]
}

/** The group of those who fit nowhere, and may suggest a category. */
export const OTHER_GROUP = 'lainnya'

export const storeCategoryCatalog: readonly StoreGroup[] = storeCategoryTable.map(group => ({
  ...group,
  types: group.types.map(([slug, label, icon, keywords]) => ({
    code: `${group.code}.${slug}`,
    group: group.code,
    label,
    icon,
    keywords: keywords.split(', '),
  })),
}))

export const storeTypes: readonly StoreType[] = storeCategoryCatalog.flatMap(({ types }) => types)

export const findStoreGroup = (code: string | null): StoreGroup | undefined =>
  storeCategoryCatalog.find(group => group.code === code)

export const findStoreType = (code: string): StoreType | undefined =>
  storeTypes.find(type => type.code === code)

export const storeTypeGroupCode = (code: string): string | undefined => findStoreType(code)?.group

/** Of a type or a group; a code of neither shows as it is. */
export const storeCategoryLabel = (code: string): string =>
  (findStoreType(code) ?? findStoreGroup(code))?.label ?? code

/** Only who teaches says whether alone or in a class. */
export const needsClassFormats = ({ types, extraTypes }: Record<'types' | 'extraTypes', readonly string[]>) =>
  [...types, ...extraTypes].some(code => storeTypeGroupCode(code) === 'belajar')

/** First those whose label fits, then a keyword or the code, then the label of their group. */
export function searchStoreTypes(search: string): StoreType[] {
  const wanted = wordsOf(search)
  if (wanted.length === 0) return []
  const matches = (text: string) => {
    const words = wordsOf(text)
    return wanted.every(beginning => words.some(word => word.startsWith(beginning)))
  }
  const byLabel = storeTypes.filter(({ label }) => matches(label))
  const byWord = storeTypes.filter(({ code, keywords }) => [...keywords, code.split('.')[1]].some(matches))
  const byGroup = storeCategoryCatalog.filter(({ label }) => matches(label)).flatMap(({ types }) => types)
  return [...new Set([...byLabel, ...byWord, ...byGroup])]
}

const wordsOf = (text: string): string[] => stripDiacritics(text.toLowerCase()).match(/[a-z0-9]+/g) ?? []
