import {
  type BillInvoice,
  isPayable,
  listInvoicePayments,
  unpaidRest,
  voidedPaymentIds,
} from '../../billing/invoices'
import { billPaymentIdFor } from '../../billing/receive-payment'
import { buildScheduleInvoice } from '../../billing/schedules/special-invoices'
import { type AppDatabase, inTransaction, queryAll } from '../../core/database'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { joinContact } from '../../customers/families'
import { inTheseBooks } from '../../group/group-kind'
import { requireVivovManage } from '../../group/rights'
import { todayKeyInZone } from '../../group/settings'
import { issueReadyBills } from '../bills/issue-bills'
import { payMemberInvoices, shareKey } from '../bills/pay-member-invoices'
import { OF_FORMER } from '../ledger/owed-bills'
import { describeBillPeriod } from '../ledger/period-labels'
import {
  type Arisan,
  arisanFeeCode,
  arisanParticipants,
  listArisanSlots,
  loadRoundOfArisan,
  type RoundOfArisan,
  roundPeriod,
} from './arisans'

/** What each member pays in a round, by the member's id. Of a half share the first pays the odd rupiah. */
export function arisanRoundMemberDeposits(db: AppDatabase, { id, amount_idr }: Arisan): Map<string, number> {
  const deposits = new Map<string, number>()
  const add = (memberId: string, amount: number) =>
    deposits.set(memberId, (deposits.get(memberId) ?? 0) + amount)
  for (const { member_id, second_member_id } of listArisanSlots(db, id)) {
    const secondHalf = second_member_id ? Math.floor(amount_idr / 2) : 0
    add(member_id, amount_idr - secondHalf)
    if (second_member_id) add(second_member_id, secondHalf)
  }
  return deposits
}

/** Bills every participant who has no bill for the round yet; answers the ids of the new bills. */
export function issueArisanRoundDeposits(context: ServiceContext, roundId: string): string[] {
  const { db } = context
  requirePermission(context, 'services.operate')
  requireVivovManage(context)
  const ofArisan = loadRoundOfArisan(db, roundId)
  return inTransaction(db, () => issueReadyBills(context, buildArisanDepositInvoices(context, ofArisan)))
}

function buildArisanDepositInvoices(context: ServiceContext, { arisan, round }: RoundOfArisan): string[] {
  const { db } = context
  const period = roundPeriod(arisan, round)
  const title = describeBillPeriod(db, period)
  const dueOn = round.meet_on ?? todayKeyInZone(db)
  const participants = arisanParticipants(db, arisan.id)
  return [...arisanRoundMemberDeposits(db, arisan)].flatMap(([memberId, amountIdr]) => {
    const scheduleId = participants.get(memberId)?.scheduleId
    if (!scheduleId) return []
    const lines = [{ kind: 'FEE', code: arisanFeeCode(arisan), label: title, amountIdr }]
    return buildScheduleInvoice(context, scheduleId, { period, dueOn, note: title, lines }) ?? []
  })
}

export type DepositBill = BillInvoice & {
  memberId: string
  /** It is owed by whoever had this part before, and not by its present member. */
  isOfFormer: number | null
}

/** The issued bills of these rounds' periods, in these books. */
export const listDepositBills = (db: AppDatabase, periods: readonly string[]): DepositBill[] =>
  queryAll(
    db,
    `SELECT i.*, m.id AS memberId, ${OF_FORMER} AS isOfFormer
     FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id JOIN vivov_members m ON m.id = s.ref_id
       ${joinContact('i.customer_id')}
     WHERE i.period IN (SELECT value FROM json_each(?)) AND i.deleted_at IS NULL
       AND ${inTheseBooks(db, 'i.location_id')}
       AND +i.status IN ('ISSUED', 'PART', 'PAID') ORDER BY i.due_on, i.number`,
    [JSON.stringify(periods)],
  )

/** What came in for these bills, by the account into which it came. */
export const depositsByAccount = (db: AppDatabase, bills: readonly DepositBill[]): Map<string, number> =>
  new Map(
    queryAll<{ id: string; amount: number }>(
      db,
      `SELECT t.account_id AS id, sum(t.amount) AS amount
       FROM json_each(?) bill CROSS JOIN bill_payments p ON p.invoice_id = bill.value
         JOIN account_transactions t ON t.ref_type = 'sale' AND t.ref_id = p.sale_id AND t.direction = 'IN'
       WHERE p.deleted_at IS NULL AND NOT EXISTS (SELECT 1 FROM bill_payments correction
         WHERE correction.invoice_id = p.invoice_id AND correction.alloc_json ->> 'voids' = p.id)
       GROUP BY t.account_id`,
      [JSON.stringify(bills.map(({ id }) => id))],
    ).map(({ id, amount }) => [id, amount]),
  )

/** Takes in cash what these members still owe for the round, from all of them or none; answers how many paid. */
export function payArisanDepositsInCash(
  context: ServiceContext,
  roundId: string,
  memberIds: readonly string[],
): number {
  const { db } = context
  requirePermission(context, 'sales.checkout')
  const { arisan, round } = loadRoundOfArisan(db, roundId)
  const open = listDepositBills(db, [roundPeriod(arisan, round)]).filter(
    bill => isPayable(bill) && memberIds.includes(bill.memberId),
  )
  inTransaction(db, () => {
    for (const bill of open) {
      const key = depositKey(db, roundId, bill)
      payMemberInvoices(context, { invoiceIds: [bill.id], amount: unpaidRest(bill), method: 'CASH', key })
    }
  })
  return open.length
}

/** The same on two phones, but never one that was used: it would find its old payment and leave the bill open. */
function depositKey(db: AppDatabase, roundId: string, bill: DepositBill): string {
  const payments = listInvoicePayments(db, bill.id)
  for (let number = voidedPaymentIds(payments).size; ; number++) {
    const key = `arisan|${roundId}|${bill.memberId}${number > 0 ? `|${number}` : ''}`
    if (!payments.some(({ id }) => id === billPaymentIdFor(shareKey(key, bill.id)))) return key
  }
}
