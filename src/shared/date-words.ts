import { dayNames, monthNames } from './dates'

/*
 * How people write months and days of the week in their lists, in small letters.
 */

export const writtenMonths: readonly string[] = [
  ...monthNames,
  'Pebruari',
  'Nopember',
  'Sept',
  'Ags',
  'Agt',
  'Agst',
]
  .flatMap(name => [name, name.slice(0, 3)])
  .map(name => name.toLowerCase())

export const writtenWeekdays: readonly string[] = [...dayNames, "Jum'at", 'Ahad'].map(name =>
  name.toLowerCase(),
)
