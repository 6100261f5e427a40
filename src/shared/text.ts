const runs = /\d+|\D+/g

/** Orders as people count: "Blok 2" before "Blok 10", and "blok 2" beside "Blok 2". */
export function compareNatural(a: string, b: string): number {
  const runsOfA = a.toUpperCase().match(runs) ?? []
  const runsOfB = b.toUpperCase().match(runs) ?? []
  const shared = Math.min(runsOfA.length, runsOfB.length)
  for (let i = 0; i < shared; i++) {
    const order = compareRuns(runsOfA[i], runsOfB[i])
    if (order !== 0) return order
  }
  return runsOfA.length - runsOfB.length || compareByCodeUnits(a, b)
}

function compareRuns(a: string, b: string): number {
  const aIsNumber = startsWithDigit(a)
  if (aIsNumber !== startsWithDigit(b)) return aIsNumber ? -1 : 1
  return aIsNumber ? compareDigits(a, b) : compareByCodeUnits(a, b)
}

/** Works for numbers of any length: without leading zeros the longer one is greater. */
function compareDigits(a: string, b: string): number {
  const digitsOfA = a.replace(/^0+/, '')
  const digitsOfB = b.replace(/^0+/, '')
  return digitsOfA.length - digitsOfB.length || compareByCodeUnits(digitsOfA, digitsOfB)
}

/** The order of the database, unlike `localeCompare`. */
export function compareByCodeUnits(a: string, b: string): number {
  if (a === b) return 0
  return a < b ? -1 : 1
}

function startsWithDigit(run: string): boolean {
  return run[0] >= '0' && run[0] <= '9'
}

/** "kategori, wilayah & titik lokasi" */
export const joinWithAmpersand = (words: readonly string[]): string =>
  [words.slice(0, -1).join(', '), ...words.slice(-1)].filter(part => part !== '').join(' & ')

/** Finds what somebody looks for in a list, as people write it: "b7" and "b 7" mean the house "B-7" too. */
export function textSearch(search: string): (text: string) => boolean {
  const wanted = forSearch(search)
  return text => forSearch(text).includes(wanted)
}

const forSearch = (text: string): string =>
  withoutHiddenMarks(text)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .replace(/(\p{L}) (?=\d)/gu, '$1')
    .trim()

/** What stands in a person's round picture. */
export const initialOf = (name: string): string => [...name.trim()][0]?.toUpperCase() ?? '?'

/** What somebody typed, without the blanks around it; nothing when only blanks are left. */
export const trimToNull = (text: string | null | undefined): string | null => text?.trim() || null

/**
 * A chat puts marks around names and numbers that nobody sees: they come along when somebody copies them. Those behind an
 * emoji belong to it, and are matched with it: Safari finds no emoji by looking behind.
 */
export const withoutHiddenMarks = (text: string): string =>
  text.replace(
    /([\p{So}\p{Emoji_Modifier}]\ufe0f?\p{Default_Ignorable_Code_Point}?)|\p{Default_Ignorable_Code_Point}/gu,
    '$1',
  )

/** Without the ticks and emoji that people put beside names, and without any mark that nobody sees. */
export const withoutSigns = (text: string): string =>
  text
    .replace(/^\s*([\d#*]\ufe0f?\u20e3)+|[\p{Default_Ignorable_Code_Point}\p{Me}]/gu, '')
    .replace(/[\p{So}\p{Emoji_Modifier}√]/gu, ' ')

/** Whoever is called nothing but signs keeps them. */
export const plainName = (name: string): string => collapseSpaces(withoutSigns(name)) || collapseSpaces(name)

/** Without blanks around it, and with one between its words. */
export const collapseSpaces = (text: string): string => text.trim().replace(/\s+/g, ' ')

/** Those of the sentences that apply. */
export const joinSentences = (...sentences: (string | false | undefined)[]): string =>
  sentences.filter(Boolean).join(' ')

/** For words that go on behind others: "Lomba" becomes "lomba", but "HUT RI" stays. */
export const lowerFirst = (text: string): string =>
  text.replace(/^\p{Lu}(?=\p{Ll})/u, first => first.toLowerCase())

const formOfAddress = /^(pak|bu|bapak|bpk\.?|ibu|mas|mbak|hj?\.?|ustadz|ustazah)$/

/** Only before a name: many a "Pak Haji" is called nothing else. */
const pilgrim = /^(haji|haj?jah)$/

/** "Pak Budi" and "budi" are one person, as are "Haji Umar" and "H.Umar". Empty for a form of address alone. */
export const personNameKey = (name: string): string =>
  withoutSigns(name)
    .toLowerCase()
    .replace(/\.(?=\p{L}{2})/gu, '. ')
    .split(/[\s,]+/)
    .filter(word => word !== '' && !formOfAddress.test(word))
    .filter((word, place, { length }) => !pilgrim.test(word) || place === length - 1)
    .join(' ')
