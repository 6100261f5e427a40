import { asJsonObject, isJsonObject } from '../../shared/json'

/*
 * The suite's other editions write these settings. Each value is read by itself, and a bad one gives way to its default.
 */

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** One of the codes; the first of them in place of anything else. */
export const oneOf = <Code extends string>(value: unknown, codes: readonly Code[]): Code =>
  codes.find(code => code === value) ?? codes[0]

/** Those keys of the table that the stored list holds, in the table's order. */
export const selectedCodes = <Code extends string>(value: unknown, table: Record<Code, unknown>): Code[] =>
  (Object.keys(table) as Code[]).filter(code => listOf(value).includes(code))

/** The trimmed texts of a list that are neither empty nor too long. */
export const shortTexts = (value: unknown, longest: number): string[] =>
  listOf(value)
    .map(item => (typeof item === 'string' ? item.trim() : ''))
    .filter(text => text !== '' && text.length <= longest)

/** What the catalog's categories mean for a trade, by name: their kind of service, and the flags that pass their test. */
export function normalizeCategories(
  value: unknown,
  serviceTypes: object,
  flagTests: Record<string, (value: unknown) => boolean>,
) {
  const stored = asJsonObject(value)
  const names = Object.keys(stored).filter(name => name !== '' && isJsonObject(stored[name]))
  return Object.fromEntries(
    names.sort().map(name => {
      const category = asJsonObject(stored[name])
      const flags = asJsonObject(category.flags)
      const kept = Object.keys(flagTests).filter(flag => flagTests[flag](flags[flag]))
      const type = Object.keys(serviceTypes).find(code => code === category.type) ?? null
      return [name, { type, flags: Object.fromEntries(kept.map(flag => [flag, flags[flag]])) }]
    }),
  )
}

export const isBoolean = (value: unknown): boolean => typeof value === 'boolean'
