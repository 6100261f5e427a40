import { GIVEN_BACK, MADE_AHEAD } from '../../billing/invoices'
import { queryAll } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import type { ServiceContext } from '../../core/service-context'
import { joinContact } from '../../customers/families'
import { canSeeNames } from '../../group/rights'
import type { BoardStatus } from '../../shared/labels/members'
import { compareNatural } from '../../shared/text'
import { formerPayerWord, OF_FORMER, OWED } from '../ledger/owed-bills'
import { readPaidBefore } from './fees/group-start'
import { knownName, loadVivovMembers, shownContactName, type VivovMember } from './members'

/** How many members owe something for a month by its bills, or did, and how many of them have paid. */
export interface PaidCount {
  billable: number
  paid: number
}

/** The houses of one block with their bills of a month. */
export interface MemberBoardBlock extends PaidCount {
  /** Empty for members without one. */
  block: string
  members: MemberBoardEntry[]
}

export interface MemberBoardEntry {
  memberId: string
  code: string
  /** Of who owes the month's bill while it is open, else of who lives there. Empty for officers who may not see names. */
  name: string
  active: boolean
  hasRelief: boolean
  state: BoardStatus
  /** Reports count the same ones: not who had paid before the group used the program. */
  isBilled: boolean
}

interface MonthBill {
  schedule: string
  status: string
  total: number
  prepaid: number
}

export function loadMemberBillBoard(
  context: ServiceContext,
  month: string,
  { activeOnly = true } = {},
): MemberBoardBlock[] {
  const standOf = readMonth(context, month)
  const formerPayers = readFormerPayers(context, month)
  const blocks = new Map<string, MemberBoardEntry[]>()
  for (const member of loadVivovMembers(context.db, { status: activeOnly ? 'AKTIF' : undefined })) {
    const block = blocks.get(member.block ?? '') ?? []
    blocks.set(member.block ?? '', block)
    block.push({
      memberId: member.id,
      code: member.code,
      name: formerPayers.get(member.id) ?? shownContactName(context, member),
      active: member.status === 'AKTIF',
      ...standOf(member),
    })
  }
  return [...blocks]
    .sort(([a], [b]) => compareNatural(a, b))
    .map(([block, members]) => ({ block, ...countPaid(members), members }))
}

/** How many of the active members have paid for a month, without reading their names. */
export function countPaidMembers(context: ServiceContext, month: string): PaidCount {
  const members = queryAll<BilledMember>(
    context.db,
    `SELECT id, schedule_id AS scheduleId, occupancy FROM vivov_members
     WHERE deleted_at IS NULL AND status = 'AKTIF' AND location_id = ?`,
    [requireStoreLocationId(context.db)],
  )
  return countPaid(members.map(readMonth(context, month)))
}

type Standing = Pick<MemberBoardEntry, 'hasRelief' | 'state' | 'isBilled'>

function countPaid(members: readonly Standing[]): PaidCount {
  const billed = members.filter(({ isBilled }) => isBilled)
  const paid = billed.filter(({ state }) => state === 'LUNAS' || state === 'DI_MUKA')
  return { billable: billed.length, paid: paid.length }
}

type BilledMember = Pick<VivovMember, 'id' | 'scheduleId' | 'occupancy'>

/** Reads the month once; answers how each member stands with it. */
function readMonth(context: ServiceContext, month: string) {
  const billOf = new Map(readMonthBills(context, month).map(bill => [bill.schedule, bill]))
  const relieved = readRelievedMembers(context, month)
  const paidBefore = readPaidBefore(context.db, month)
  return ({ id, scheduleId, occupancy }: BilledMember): Standing => {
    const hasRelief = relieved.has(id)
    const bill = billOf.get(scheduleId ?? '')
    const state =
      !bill && paidBefore(scheduleId) ? 'DI_MUKA' : memberBillState(bill, occupancy === 'KOSONG', hasRelief)
    return { hasRelief, state, isBilled: bill !== undefined && bill.total > 0 }
  }
}

/** Only bills that reached the member count: drafts say nothing yet. */
export const readMonthBills = ({ db }: ServiceContext, month: string): MonthBill[] =>
  queryAll(
    db,
    `SELECT i.schedule_id AS schedule, i.status, i.subtotal_idr AS total,
       ${MADE_AHEAD} AS prepaid
     FROM bill_invoices i
     WHERE i.app = 'VIVOV' AND i.period = ? AND i.deleted_at IS NULL AND i.status IN ('ISSUED', 'PART', 'PAID')
       AND NOT ${GIVEN_BACK}`,
    [month],
  )

/** By the id of the member whose open bill is theirs. */
function readFormerPayers(context: ServiceContext, month: string): Map<string, string> {
  const { db } = context
  const unnamed = formerPayerWord(db)
  const rows = queryAll<{ id: string; code: string; name: string }>(
    db,
    `SELECT m.id, m.code, c.name FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id
       JOIN vivov_members m ON m.id = s.ref_id ${joinContact('i.customer_id')}
     WHERE i.app = 'VIVOV' AND i.period = ? AND i.deleted_at IS NULL AND ${OWED} AND ${OF_FORMER}`,
    [month],
  )
  return new Map(
    rows.map(({ id, code, name }) => [id, (canSeeNames(context) && knownName(code, name)) || unnamed]),
  )
}

const readRelievedMembers = ({ db }: ServiceContext, month: string): Set<string> =>
  new Set(
    queryAll<{ id: string }>(
      db,
      `SELECT member_id AS id FROM vivov_reliefs WHERE deleted_at IS NULL AND status = 'DISETUJUI'
         AND coalesce(from_period, '') <= ? AND coalesce(until_period, '9999') >= ?`,
      [month, month],
    ).map(({ id }) => id),
  )

function memberBillState(bill: MonthBill | undefined, isEmpty: boolean, hasRelief: boolean): BoardStatus {
  if (!bill && isEmpty) return 'KOSONG'
  if (!bill) return hasRelief ? 'KERINGANAN' : 'NONE'
  if (bill.total === 0) return 'KERINGANAN'
  if (bill.status === 'PAID') return bill.prepaid ? 'DI_MUKA' : 'LUNAS'
  return bill.status === 'PART' ? 'SEBAGIAN' : 'BELUM'
}
