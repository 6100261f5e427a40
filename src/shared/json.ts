/*
 * Readers of JSON columns. Bad data must not stop a screen: what cannot be read counts as absent.
 */

/** The decoded value, whatever it is. */
export function parseJsonObject<T = unknown>(value: unknown): T | undefined {
  if (typeof value !== 'string' || value === '') return undefined
  try {
    return JSON.parse(value) as T
  } catch {
    return undefined
  }
}

export const isJsonObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Whether two values would be stored alike. */
export const isSameJson = (a: unknown, b: unknown): boolean =>
  a === b || JSON.stringify(a) === JSON.stringify(b)

/** An empty object in place of anything else. */
export const asJsonObject = (value: unknown): Record<string, unknown> => (isJsonObject(value) ? value : {})

/** The texts of a list; other elements are skipped. */
export const parseJsonList = (value: unknown): string[] | undefined =>
  filledList(value)?.filter(element => typeof element === 'string')

/** The non-empty texts of a list, or nothing when none remains. */
export function parseJsonIdList(value: unknown): string[] | undefined {
  const ids = parseJsonList(value)?.filter(id => id !== '')
  return ids?.length ? ids : undefined
}

/** Every element of a list as text. */
export const parseJsonStringList = (value: unknown): string[] | undefined => filledList(value)?.map(String)

export function hasStaffCashAdvanceFlag(value: unknown): boolean {
  const flags = parseJsonObject(value)
  return isJsonObject(flags) && flags.staffKasbon != null
}

function filledList(value: unknown): unknown[] | undefined {
  const list = parseJsonObject(value)
  return Array.isArray(list) && list.length > 0 ? list : undefined
}
