/*
 * Lets one phone raise a fee while the other decides something else about the same house, and
 * checks that its bills follow both. Each act is a function of a phone, so that the loop can swap
 * who does what. The first sync joins the decisions, both phones then write bills by themselves,
 * and a second sync must leave them with equal rows.
 */
import { expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { queryAll } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { runVivovSetup } from '../../setup/first-setup'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { aGroup, moveClock } from '../../testing/group'
import { approveVivovRelief } from '../community/reliefs/decide-relief'
import { requestVivovRelief } from '../community/reliefs/request-relief'
import { listMemberClasses } from '../members/fees/classes'
import { applyFeeChangeToMembers, listFeeCatalog, saveFeeCatalogEntry } from '../members/fees/fees'
import { updateVivovMember } from '../members/update-member'

/**
 * Used as a whole query and, in brackets, inside another, so it must select the id alone.
 */
const HOUSE = "SELECT id FROM vivov_members WHERE code = 'A-1'"

const raise =
  (code: string, price: number, from = '2025-02') =>
  (phone: ServiceContext) => {
    const { id, label } = listFeeCatalog(phone.db).find(fee => fee.code === code)!
    // The inner id is a class and hides the fee's id, which the next lines use. Each class gets
    // the same price, so a house owes it in whatever class it ends up.
    const prices = Object.fromEntries(listMemberClasses(phone.db).map(({ id }) => [id, price]))
    saveFeeCatalogEntry(phone, { label, mandatory: true, everyMonths: 1, prices }, id)
    applyFeeChangeToMembers(phone, from, id)
  }

const waive = (phone: ServiceContext) => {
  const [{ id: memberId }] = queryAll<{ id: string }>(phone.db, HOUSE)
  const relief = {
    memberId,
    feeCode: 'sampah',
    form: 'FREE',
    reason: 'Sakit',
    fromPeriod: '2025-03',
  } as const
  // Requests and approves in one go, as the other phone knows nothing of the request.
  approveVivovRelief(phone, requestVivovRelief(phone, relief))
}

const moveToShops = (phone: ServiceContext) => {
  const [{ id }] = queryAll<{ id: string }>(phone.db, HOUSE)
  updateVivovMember(phone, id, {
    classId: listMemberClasses(phone.db).find(({ name }) => name === 'Ruko')!.id,
  })
}

// The house starts at 50,000 + 20,000, and the raise makes that 80,000 from February. The relief
// drops sampah from March, leaving 60,000. As a shop it pays no sampah, which has a price for
// DIHUNI alone, so both months are 60,000. Raising sampah to 30,000 from March gives 90,000.
test.each([
  ['a relief', waive, { '2025-02': 80_000, '2025-03': 60_000 }],
  ['its class', moveToShops, { '2025-02': 60_000, '2025-03': 60_000 }],
  ['another fee', raise('sampah', 30_000, '2025-03'), { '2025-02': 80_000, '2025-03': 90_000 }],
])(
  'while one phone raises a fee and the other decides on %s, a house pays by both',
  async (_, decide, bills) => {
    // Phone a syncs first in both rounds, so swapping the acts shows that the result doesn't hang
    // on whose decision arrives first.
    for (const first of [0, 1]) {
      const group = await aGroup()
      const fees = Object.entries({ keamanan: 50_000, sampah: 20_000 }).map(([code, DIHUNI]) => ({
        code,
        prices: { DIHUNI },
      }))
      const houses = [{ block: 'A', first: 1, last: 2 }]
      runVivovSetup(group.context, { address: '', area: '', fees, houses, startMonth: '2025-02' })
      const { a, b } = await twoPhones(group)
      const phones = [a, b]
      raise('keamanan', 60_000)(phones[first].context)
      decide(phones[1 - first].context)
      await together(a, b)
      moveClock('2025-03-03')
      for (const { context, db } of phones) {
        // Runs on both phones before they sync again, so that neither gets its bills from the
        // other.
        generateDueDuesInvoices(context)
        const billed = queryAll<{ period: string; total: number }>(
          db,
          `SELECT period, subtotal_idr AS total FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id
         WHERE s.ref_id = (${HOUSE})`,
        )
        expect(Object.fromEntries(billed.map(({ period, total }) => [period, total]))).toEqual(bills)
      }
      await together(a, b)
      expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
    }
  },
)
