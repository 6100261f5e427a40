import { queryAll } from '../../../core/database'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { collectorBlocks, servedBlocks } from '../../../group/collector-blocks'
import { canSeePayerNames, canSeePayerPhones } from '../../../group/rights'
import { textSearch } from '../../../shared/text'
import { formersAmong, OF_FORMER, OWED, queryDuesInvoiceRows } from '../../bills/dues-invoices'
import { loadVivovMembers, shownName } from '../../members/members'

/** A house at whose door a collector asks for money, or need not any more. */
export interface HouseToCollect {
  memberId: string
  code: string
  name: string
  phone: string | null
  arrearsIdr: number
  /** How many bills the arrears are from. */
  invoiceCount: number
  /** Who lived there before and owes some of it. */
  formers: string[]
}

/** What a collector's round begins with. */
export function loadCollectRound(context: ServiceContext, search: string) {
  const houses = listHousesToCollect(context, search)
  const unpaid = houses.filter(({ arrearsIdr }) => arrearsIdr > 0)
  return {
    blocks: collectorBlocks(context.db, context.user.id),
    houses,
    unpaidCount: unpaid.length,
    unpaidTotal: unpaid.reduce((sum, { arrearsIdr }) => sum + arrearsIdr, 0),
  }
}

/** The houses of the collector's blocks: first those that owe, each group as people count their codes. */
function listHousesToCollect(context: ServiceContext, search: string): HouseToCollect[] {
  requirePermission(context, 'services.operate')
  const { db } = context
  const isServed = servedBlocks(context)
  const arrears = arrearsByMember(context)
  const billsOfFormers = queryDuesInvoiceRows(context, `${OWED} AND ${OF_FORMER}`)
  const isFound = textSearch(search)
  const houses = loadVivovMembers(db, { status: 'AKTIF' })
    .filter(({ block }) => isServed(block))
    .map(({ id, code, contactName, contactPhone }) => ({
      memberId: id,
      code,
      name: canSeePayerNames(context) ? shownName(code, contactName) : '',
      phone: canSeePayerPhones(context) ? contactPhone : null,
      ...(arrears.get(id) ?? { arrearsIdr: 0, invoiceCount: 0 }),
      formers: formersAmong(billsOfFormers.filter(({ memberId }) => memberId === id)),
    }))
    .filter(({ code, name }) => isFound(code) || isFound(name))
  return [
    ...houses.filter(({ arrearsIdr }) => arrearsIdr > 0),
    ...houses.filter(({ arrearsIdr }) => arrearsIdr <= 0),
  ]
}

type Arrears = Pick<HouseToCollect, 'arrearsIdr' | 'invoiceCount'>

const arrearsByMember = ({ db }: ServiceContext): Map<string, Arrears> =>
  new Map(
    queryAll<Arrears & { memberId: string }>(
      db,
      `SELECT s.ref_id AS memberId, sum(i.subtotal_idr - i.paid_idr) AS arrearsIdr, count(*) AS invoiceCount
       FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id
       WHERE i.app = 'VIVOV' AND i.deleted_at IS NULL AND ${OWED} GROUP BY s.ref_id`,
    ).map(({ memberId, ...sums }) => [memberId, sums]),
  )
