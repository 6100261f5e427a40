import { afterEach, expect, test, vi } from 'vitest'
import {
  addMonthsClamped,
  dateKeyInZone,
  daysInMonth,
  formatDateLong,
  formatDayMonthYear,
  formatIsoDate,
  formatLongDateId,
  formatShortDateTime,
  formatYmdKey,
  parseIsoDate,
  previousDayKey,
} from './dates'

const setTimeZoneOfPhone = (zone: string) => vi.stubEnv('TZ', zone)
afterEach(() => vi.unstubAllEnvs())

test.each([
  [2024, 14, 31, '2025-02-28'],
  [2024, 2, 31, '2024-02-29'],
  [2024, 0, 15, '2023-12-15'],
  [2024, -11, 31, '2023-01-31'],
])('month %2$d of %1$d, day %3$d is %4$s', (year, month, day, expected) => {
  expect(formatIsoDate(addMonthsClamped(year, month, day))).toBe(expected)
})

test('leap years', () => {
  expect([2023, 2024, 1900, 2000].map(year => daysInMonth(year, 2))).toEqual([28, 29, 28, 29])
})

test('a day stays itself wherever the phone is', () => {
  for (const zone of ['Asia/Jayapura', 'America/Los_Angeles', 'UTC']) {
    setTimeZoneOfPhone(zone)
    expect(formatIsoDate(parseIsoDate('2024-03-31'))).toBe('2024-03-31')
    expect(formatLongDateId('2024-03-05')).toBe('Selasa, 5 Maret 2024')
    expect(formatLongDateId('2024-03-10')).toBe('Minggu, 10 Maret 2024')
  }
  expect(() => parseIsoDate('2024-03')).toThrow()
})

test.each([
  ['2024-03-04T17:30:00.000Z', 'WIB', '2024-03-05'],
  ['2024-03-04T17:30:00.000Z', 'entah', '2024-03-05'],
  ['2024-03-04T17:30:00.000Z', undefined, '2024-03-05'],
  ['2024-03-04T16:30:00.000Z', 'WIB', '2024-03-04'],
  ['2024-03-04T16:30:00.000Z', 'WITA', '2024-03-05'],
  ['2024-03-04T15:00:00.000Z', 'WIT', '2024-03-05'],
])('%s in %s is %s', (instant, zone, day) => {
  expect(dateKeyInZone(new Date(instant), zone)).toBe(day)
})

test('instants read by the clock of the phone', () => {
  setTimeZoneOfPhone('Asia/Jakarta')
  const lateInUtc = '2024-08-31T17:05:00.000Z'
  expect(formatShortDateTime(lateInUtc)).toBe('1 Sep 00:05')
  expect(formatDayMonthYear(lateInUtc)).toBe('1 September 2024')
  expect(formatYmdKey(new Date(lateInUtc))).toBe('2024-09-01')
  expect(previousDayKey(new Date(lateInUtc))).toBe('2024-08-31')
  expect(previousDayKey(new Date('2024-01-01T05:00:00.000Z'))).toBe('2023-12-31')
})

test('what is no timestamp', () => {
  for (const text of ['', 'Blok 5', '2024-13-05T10:00:00Z']) {
    expect(formatDayMonthYear(text)).toBeUndefined()
    expect(() => formatShortDateTime(text)).toThrow()
  }
  expect(formatDayMonthYear(null)).toBeUndefined()
})

test.each([
  ['2025-03-05', '5 Maret 2025'],
  ['2025-12-31T23:00:00.000Z', '31 Desember 2025'],
  ['2025-03', '-'],
  [null, '-'],
])('formatDateLong(%s) is %s', (text, label) => {
  expect(formatDateLong(text)).toBe(label)
})
