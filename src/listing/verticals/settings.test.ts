/*
 * Feeds both normalizers a mix of good and bad values and checks that a bad one does not spoil its
 * neighbours. The inputs lie just past the limits, such as 721 minutes of grace or a level name of
 * 31 letters.
 */
import { expect, test } from 'vitest'
import { normalizeCareSettings } from './care-settings'
import { normalizePetSettings } from './pet-settings'

test('of a pet business’s settings each bad value gives way to its default, and the good ones stay', () => {
  const settings = normalizePetSettings({
    sizes: { CAT: { S: 5000, M: 4000 }, DOG: { XS: 1, S: 2, M: 3, L: 4 } },
    vaccines: { required: { CAT: [[' F3 ', 'F3', 5], [], 'RABIES'] } },
    boarding: { unclaimedDays: 0, cancelDays: 0, graceMin: 721, checkInTime: '24:00', checkOutTime: '09:00' },
    peak: {
      ranges: [
        { from: '2025-12-20', to: '2026-01-02', label: 'x'.repeat(50) },
        { from: '2025-06-02', to: '2025-06-01' },
        { from: '2025-03-28', to: '2025-04-05' },
      ],
    },
  })
  expect(settings.sizes).toEqual({ CAT: { S: 4000, M: 6000 }, DOG: { S: 2, M: 3, L: 4 } })
  // Fields not named here are not compared, but arrays must match in length, so the two ranges
  // also prove that the reversed one is gone.
  expect(settings).toMatchObject({
    vaccines: { required: { CAT: [['F3']], DOG: [['DHPP'], ['RABIES']] } },
    boarding: { unclaimedDays: 7, cancelDays: 0, graceMin: 60, checkInTime: '12:00', checkOutTime: '09:00' },
    peak: { ranges: [{ from: '2025-03-28', label: '' }, { label: 'x'.repeat(40) }] },
  })
})

test('so with a salon’s', () => {
  // Unusable levels are removed before the cut to three, so 'Top' still gets in and 'Master' does
  // not.
  const settings = normalizeCareSettings({
    levels: [' Junior ', '', 'x'.repeat(31), 'Senior', 'Top', 'Master'],
    lateToleranceMin: 121,
    categories: {
      Rambut: { type: 'HAIR', flags: { resourceKind: null, depositBps: 10_001, photos: 1, team: false } },
      Kuku: { type: 'TOE', flags: { resourceKind: 'SOFA' } },
      Lain: 'x',
    },
  })
  expect(settings).toMatchObject({ levels: ['Junior', 'Senior', 'Top'], lateToleranceMin: 15, home: 'AUTO' })
  // An unknown type becomes null but its category stays; 'Lain' goes because it is not an object.
  // The number 1 is no boolean, so `photos` is dropped.
  expect(settings.categories).toEqual({
    Kuku: { type: null, flags: {} },
    Rambut: { type: 'HAIR', flags: { resourceKind: null, team: false } },
  })
})
