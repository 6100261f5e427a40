import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { collectorBlocks, servedBlocks } from '../../../group/collector-blocks'
import { canSeePayerNames, canSeePayerPhones } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { textSearch } from '../../../shared/text'
import { queryDuesInvoiceRows } from '../../bills/dues-invoices'
import { billsByHouse, type HouseDebt, houseDebt } from '../../bills/house-debts'
import { waitingBillsNote } from '../../bills/waiting-bills'
import { OWED } from '../../ledger/owed-bills'
import { readMonthBills } from '../../members/bill-board'
import { loadVivovMembers, shownName } from '../../members/members'

/** A house at whose door a collector asks for money, or need not any more. */
export interface HouseToCollect extends Pick<HouseDebt, 'apart'> {
  memberId: string
  code: string
  name: string
  phone: string | null
  arrearsIdr: number
  /** How many bills the arrears are from. */
  invoiceCount: number
  /** This month's bill is still to come. */
  isWaiting: boolean
}

/** What a collector's round begins with. */
export function loadCollectRound(context: ServiceContext, search: string) {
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
  const monthBills = billsAreWaiting ? readMonthBills(context, presentMonth(db)) : []
  const billed = new Set(monthBills.map(({ schedule }) => schedule))
  const openBills = billsByHouse(queryDuesInvoiceRows(context, OWED))
  const isFound = textSearch(search)
  const houses = loadVivovMembers(db, { status: 'AKTIF' })
    .filter(({ block }) => isServed(block))
    .map(({ id, code, scheduleId, contactName, contactPhone }) => {
      const { rest, bills, apart } = houseDebt(openBills.get(id) ?? [])
      return {
        memberId: id,
        code,
        name: canSeePayerNames(context) ? shownName(code, contactName) : '',
        phone: canSeePayerPhones(context) ? contactPhone : null,
        arrearsIdr: rest,
        invoiceCount: bills,
        isWaiting: billsAreWaiting && !billed.has(scheduleId ?? ''),
        apart,
      }
    })
    .filter(({ code, name }) => isFound(code) || isFound(name))
  return [
    ...houses.filter(({ arrearsIdr }) => arrearsIdr > 0),
    ...houses.filter(({ arrearsIdr }) => arrearsIdr <= 0),
  ]
}
