import { GIVEN_BACK } from '../../../billing/invoices'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { collectorBlocks, servedBlocks } from '../../../group/collector-blocks'
import { canSeePayerNames, canSeePayerPhones } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { textSearch } from '../../../shared/text'
import { queryDuesInvoiceRows } from '../../bills/dues-invoices'
import { billsByHouse, type HouseDebt, houseDebt } from '../../bills/house-debts'
import { waitingBillsNote } from '../../bills/waiting-bills'
import { OWED } from '../../ledger/owed-bills'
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
  const isBilled = waitingBills ? readBilledHouses(context) : () => true
  const houses = listHousesToCollect(context, search, isBilled)
  const unpaid = houses.filter(({ arrearsIdr }) => arrearsIdr > 0)
  return {
    blocks: collectorBlocks(context.db, context.user.id),
    houses,
    unpaidCount: unpaid.length,
    unpaidTotal: unpaid.reduce((sum, { arrearsIdr }) => sum + arrearsIdr, 0),
    waitingBills,
  }
}

/** Whether a house's bill of this month is out, or paid ahead. */
function readBilledHouses(context: ServiceContext): (memberId: string) => boolean {
  const isOut = `i.period = ? AND i.status IN ('ISSUED', 'PART', 'PAID') AND NOT ${GIVEN_BACK}`
  const bills = queryDuesInvoiceRows(context, isOut, [presentMonth(context.db)])
  const billed = new Set(bills.map(({ memberId }) => memberId))
  return memberId => billed.has(memberId)
}

/** The houses of the collector's blocks: first those that owe, each group as people count their codes. */
function listHousesToCollect(
  context: ServiceContext,
  search: string,
  isBilled: (memberId: string) => boolean,
): HouseToCollect[] {
  requirePermission(context, 'services.operate')
  const { db } = context
  const isServed = servedBlocks(context)
  const openBills = billsByHouse(queryDuesInvoiceRows(context, OWED))
  const isFound = textSearch(search)
  const houses = loadVivovMembers(db, { status: 'AKTIF' })
    .filter(({ block }) => isServed(block))
    .map(({ id, code, contactName, contactPhone }) => {
      const { rest, bills, apart } = houseDebt(openBills.get(id) ?? [])
      return {
        memberId: id,
        code,
        name: canSeePayerNames(context) ? shownName(code, contactName) : '',
        phone: canSeePayerPhones(context) ? contactPhone : null,
        arrearsIdr: rest,
        invoiceCount: bills,
        isWaiting: !isBilled(id),
        apart,
      }
    })
    .filter(({ code, name }) => isFound(code) || isFound(name))
  return [
    ...houses.filter(({ arrearsIdr }) => arrearsIdr > 0),
    ...houses.filter(({ arrearsIdr }) => arrearsIdr <= 0),
  ]
}
