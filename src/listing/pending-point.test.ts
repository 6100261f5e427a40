/*
 * Puts a proposal straight into an outlet's pending columns, decides on it through the service,
 * then reads back the row and its last audit entry. Each test builds its own outlet with one
 * proposal waiting, so the calls within a test depend on their order, but the tests don't depend
 * on each other.
 */
import { expect, test } from 'vitest'
import { decidePendingPoint } from './pending-point'
import { anOutlet, cafe, profileAudits } from './testing'

const SENT = '2025-01-09T03:00:00.000Z'

/**
 * Neither coordinate is a multiple of a thousand, so the audit's rounding shows: -6_200_400
 * becomes -6_200_000, and 106_816_600 becomes 106_817_000.
 */
async function aProposal(latE6 = -6_200_400) {
  const outlet = await anOutlet()
  outlet.save()
  outlet.change({
    pending_point_lat_e6: latE6,
    pending_point_lng_e6: 106_816_600,
    pending_point_accuracy_m: 12,
    pending_point_by: outlet.as('PETUGAS', 'Budi').user.id,
    pending_point_at: SENT,
  })
  return outlet
}

test('an approved point becomes the outlet’s, once, and only the one that was seen', async () => {
  const { ask, as, db, id, row } = await aProposal()
  expect(() => decidePendingPoint(as('CASHIER'), id, true, SENT)).toThrow('Hanya Pemilik, Admin')
  // An empty time differs from SENT, so nothing is decided and the approval below still finds the
  // proposal.
  await expect(ask('listing', 'decidePoint', id, true, '')).rejects.toMatchObject({ code: 'CONFLICT' })

  await ask('listing', 'decidePoint', id, true, SENT)
  expect(row()).toMatchObject({ latitude_e6: -6_200_400, location_source: 'GPS', location_accuracy_m: 12 })
  expect(profileAudits(db).at(-1)).toMatchObject({
    note: 'Titik lokasi dari Budi disetujui',
    before: { latitudeE6: -6_915_000, pendingPoint: { latitudeE6: -6_200_000, longitudeE6: 106_817_000 } },
    after: { latitudeE6: -6_200_000, pendingPoint: null },
  })
  // The approval emptied the pending columns, so a repeat finds nothing to decide.
  await expect(ask('listing', 'decidePoint', id, true, SENT)).rejects.toThrow('Tidak ada titik lokasi')
})

test('a point abroad can only be rejected, which leaves the stored one', async () => {
  const { ask, db, id, row, change } = await aProposal(48_000_000)
  // No user has this id, so the note falls back to "Staf".
  change({ pending_point_by: 'gone' })
  await expect(ask('listing', 'decidePoint', id, true, SENT)).rejects.toThrow('di luar Indonesia')

  // Rejecting skips the validation that has just stopped the approval.
  await ask('listing', 'decidePoint', id, false, SENT)
  expect(row()).toMatchObject({
    latitude_e6: cafe.latitudeE6,
    pending_point_lat_e6: null,
    pending_point_at: null,
  })
  expect(profileAudits(db).at(-1)!.note).toBe('Titik lokasi dari Staf ditolak')
})
