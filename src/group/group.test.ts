/*
 * Checks how the settings stored under one key are read, merged and turned into the group's kind,
 * its words and its day. Each database starts empty and gets its settings through storing, while
 * officer supplies just enough of a context to try a permission.
 */
import { expect, test } from 'vitest'
import { type AppDatabase, insertRow } from '../core/database'
import { setManagedOutlet } from '../core/device-location'
import type { ServiceContext } from '../core/service-context'
import { getSetting, putSetting } from '../core/settings'
import { setAppClock } from '../core/time'
import { memoryDatabase } from '../testing/database'
import { currentGroupKind, duesTitle, groupKindWords } from './group-kind'
import { loadDuesSettings, mergeDuesSettings, todayKeyInZone } from './settings'

/**
 * Writes the value as it is, without the checks of mergeDuesSettings, so that a test can also
 * store a broken shape.
 */
const storing = (value: unknown): AppDatabase => {
  const db = memoryDatabase()
  putSetting(db, 'vivov', value, 'now')
  return db
}

/**
 * Only db and user are usable here; code that reached for files or deviceValues would fail at
 * once.
 */
const officer = (db: AppDatabase, ...permissions: string[]): ServiceContext => ({
  db,
  files: undefined as never,
  deviceValues: undefined as never,
  progress: () => {},
  barrierTo: () => undefined,
  user: { id: 'u', name: 'Sari', roleName: 'Bendahara', systemRole: null, permissions: new Set(permissions) },
})

/**
 * Read from an empty database, this is also what the broken settings below must come out as.
 */
const undecided = loadDuesSettings(memoryDatabase())

test('a group that decided nothing lives by the defaults', () => {
  expect(undecided).toMatchObject({
    dueDay: 10,
    draftDaysBefore: 9,
    greeting: 'SELAMAT',
    reminderSteps: [5, 15],
    useCreditAuto: true,
    autoCash: true,
    collectorQris: false,
    zone: 'WIB',
    worship: 'MASJID',
    madeWith: true,
  })
})

test.each([
  ['a list', ['LINGKUNGAN']],
  ['a text', 'IBADAH'],
  [
    'fields of a wrong type',
    {
      groupKind: 'lingkungan',
      arisanGroup: { id: 7 },
      dueDay: 31,
      greeting: 'HALO',
      reminderSteps: 5,
      useCreditAuto: 'ya',
      collectorQris: 'true',
      waTexts: { bill: '  ', receipt: 3 },
      zone: 'UTC',
      reportCode: '',
      madeWith: 0,
      link: [],
    },
  ],
])('%s in the place of the settings counts as nothing', (_, stored) => {
  // Each wrong field falls back by itself: a dueDay of 31 gives 10, and a reminderSteps of 5 gives
  // [5, 15].
  expect(loadDuesSettings(storing(stored))).toEqual(undecided)
})

test('what the group decided is kept, an empty list of reminders too', () => {
  // False must survive a default of true, and an empty list must not turn back into [5, 15].
  const decided = { dueDay: 5, useCreditAuto: false, reminderSteps: [], madeWith: false, zone: 'WIT' }
  expect(loadDuesSettings(storing(decided))).toMatchObject(decided)
})

test('changing settings needs the right, and leaves alone what is not given', () => {
  const db = storing({ newer: 1, address: 'Jl. Melati', arisanGroup: { id: 'L2', setUpAt: 'then' } })
  const before = getSetting(db, 'vivov')
  // An undefined address counts as not given, whereas arisanGroup is replaced whole, so that its
  // setUpAt is gone afterwards.
  const patch = { arisanGroup: { id: 'L3' }, address: undefined }
  expect(() => mergeDuesSettings(officer(db, 'customers.manage'), patch)).toThrow(
    'Anda tidak memiliki akses untuk tindakan ini',
  )
  // The refusal must come before anything is written.
  expect(getSetting(db, 'vivov')).toEqual(before)

  mergeDuesSettings(officer(db, 'settings.manage'), patch)
  expect(getSetting(db, 'vivov')).toEqual({ newer: 1, address: 'Jl. Melati', arisanGroup: { id: 'L3' } })
})

test('the words follow the books that are open: those of the group or of its arisan', () => {
  const db = storing({ groupKind: 'IBADAH', arisanGroup: { id: 'L2' } })
  // L1 is the default, so the phone works there until setManagedOutlet says otherwise.
  for (const id of ['L1', 'L2'])
    insertRow(db, 'locations', { id, name: id, created_at: id, updated_at: id, is_default: id === 'L1' })
  expect(duesTitle(db)).toBe('Vivov donatur')

  setManagedOutlet(db, 'L2')
  // The stored kind is still IBADAH; being in the arisan's books goes before it.
  expect(currentGroupKind(db)).toBe('ARISAN')
  expect(groupKindWords(db).group).toBe('Arisan')
  expect(duesTitle(db)).toBe('Vivov anggota')
})

test('a group without a kind is a neighbourhood, before it has a location too', () => {
  // With no arisan group stored, isArisanGroupLocation answers before it asks for a location,
  // which this database lacks.
  expect(duesTitle(memoryDatabase())).toBe('Vivov warga')
})

test('today is the day of the group, not of the phone', () => {
  // 15:30 UTC is 22:30 in WIB, seven hours ahead, but 00:30 of the next day in WIT, nine hours
  // ahead.
  const clock = setAppClock(() => new Date('2025-01-09T15:30:00.000Z'))
  try {
    expect(todayKeyInZone(storing({}))).toBe('2025-01-09')
    expect(todayKeyInZone(storing({ zone: 'WIT' }))).toBe('2025-01-10')
  } finally {
    // Put back even when an expectation fails, or later tests would run at the fixed time.
    setAppClock(clock)
  }
})
