/*
 * Builds the list for a collector's round: the active houses in the blocks served, with what each
 * still owes and a standing in words. Open bills are gathered by house, and this month's bills are
 * read as well when some are still waiting to go out, to tell a house that has paid from one that
 * hasn't been billed. Search narrows the list before anything is counted, so the summary figures
 * describe the houses found, not the whole round.
 */
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { collectorBlocks, servedBlocks } from '../../../group/collector-blocks'
import { canSeePayerNames, canSeePayerPhones } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { formatRupiah } from '../../../shared/money'
import { textSearch } from '../../../shared/text'
import { queryDuesInvoiceRows } from '../../bills/dues-invoices'
import { billsByHouse, type HouseDebt, houseDebt } from '../../bills/house-debts'
import { waitingBillsNote } from '../../bills/waiting-bills'
import { OWED } from '../../ledger/owed-bills'
import { readMonthBills } from '../../members/bill-board'
import { readPaidBefore } from '../../members/fees/group-start'
import { loadVivovMembers, shownName } from '../../members/members'

/** A house at whose door a collector asks for money, or need not any more. */
export interface HouseToCollect extends Pick<HouseDebt, 'apart'> {
  memberId: string
  code: string
  /**
   * Empty when the viewer may not see payer names.
   */
  name: string
  /**
   * Null when the viewer may not see payer phones.
   */
  phone: string | null
  arrearsIdr: number
  standing: 'OWES' | 'UNBILLED' | 'PAID'
  /** In words. */
  standingText: string
}

/** What a collector's round begins with. */
export function loadCollectRound(context: ServiceContext, search: string) {
  // A note means that bills are still waiting; without one, no house can come out as UNBILLED.
  const waitingBills = waitingBillsNote(context)
  const houses = listHousesToCollect(context, search, waitingBills !== undefined)
  const unpaid = houses.filter(({ arrearsIdr }) => arrearsIdr > 0)
  return {
    blocks: collectorBlocks(context.db, context.user.id),
    houses,
    unpaidCount: unpaid.length,
    unpaidTotal: unpaid.reduce((sum, { arrearsIdr }) => sum + arrearsIdr, 0),
    waitingBills,
  }
}

/** The houses of the collector's blocks: first those that owe, each group as people count their codes. */
function listHousesToCollect(
  context: ServiceContext,
  search: string,
  billsAreWaiting: boolean,
): HouseToCollect[] {
  requirePermission(context, 'services.operate')
  const { db } = context
  const isServed = servedBlocks(context)
  const month = presentMonth(db)
  const paidBefore = readPaidBefore(db, month)
  // Read only when bills are waiting. Otherwise the billed set stays empty, which does no harm
  // because isWaiting is then false for each house.
  const monthBills = billsAreWaiting ? readMonthBills(context, month) : []
  const billed = new Set(monthBills.map(({ schedule }) => schedule))
  const openBills = billsByHouse(queryDuesInvoiceRows(context, OWED))
  const isFound = textSearch(search)
  const houses = loadVivovMembers(db, { status: 'AKTIF' })
    .filter(({ block }) => isServed(block))
    .map(({ id, code, scheduleId, contactName, contactPhone }) => {
      // A house with no open bills has no entry in the map and is worked out from an empty list.
      const debt = houseDebt(openBills.get(id) ?? [])
      const isWaiting = billsAreWaiting && !billed.has(scheduleId ?? '')
      return {
        memberId: id,
        code,
        name: canSeePayerNames(context) ? shownName(code, contactName) : '',
        phone: canSeePayerPhones(context) ? contactPhone : null,
        arrearsIdr: debt.rest,
        ...standingOf(debt, isWaiting, paidBefore(scheduleId)),
        apart: debt.apart,
      }
    })
    .filter(({ code, name }) => isFound(code) || isFound(name))
  // Splitting with two filters keeps the order of loadVivovMembers inside both groups.
  return [
    ...houses.filter(({ arrearsIdr }) => arrearsIdr > 0),
    ...houses.filter(({ arrearsIdr }) => arrearsIdr <= 0),
  ]
}

/** What a house owes comes first: it is asked for, whether or not this month's bill is out. */
function standingOf(
  { rest, bills }: HouseDebt,
  isWaiting: boolean,
  paidBefore: string | undefined,
): Pick<HouseToCollect, 'standing' | 'standingText'> {
  const inBills = `(${bills}\u00a0tagihan)` // stays on one line
  // With 150,000 left on two bills a house is OWES, even if isWaiting is true or paidBefore has a
  // text.
  if (rest > 0) return { standing: 'OWES', standingText: `Belum bayar ${formatRupiah(rest)} ${inBills}` }
  // With nothing left to pay, a waiting bill makes the house UNBILLED, unless paidBefore already
  // accounts for the month; then it is PAID and shows that text.
  if (isWaiting && !paidBefore) return { standing: 'UNBILLED', standingText: 'Belum ditagih' }
  return { standing: 'PAID', standingText: paidBefore ?? 'Lunas' }
}
