import { type BillInvoice, unpaidRest } from '../../billing/invoices'
import { allowedBillPaymentMethods, isPaidFromBalance } from '../../billing/payment-methods'
import { type AppDatabase, insertRow, queryAll, queryOne, updateRows } from '../../core/database'
import { stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { freeCreditBalance } from '../../customers/credit'
import { inTheseBooks } from '../../group/group-kind'
import { loadDuesSettings, todayKeyInZone } from '../../group/settings'
import { addDaysToKey, daysBetween, parseIsoDate } from '../../shared/dates'
import { formatRupiah } from '../../shared/money'
import { OWED } from '../ledger/owed-bills'
import { type DuesInvoiceRow, requireDuesInvoiceRow } from './dues-invoices'
import { owerLabel } from './kit-invoices'

export interface ReminderCandidate {
  invoiceId: string
  /** How many days after its due date the bill is reminded of. */
  stepDays: number
}

export interface BillReminderItem extends ReminderCandidate {
  title: string
  subtitle: string
  /** Left with the group by who owes the bill: it can pay it. */
  credit: number
}

/** Once per bill and step, on whichever phone. */
const reminderId = ({ invoiceId, stepDays }: ReminderCandidate): string =>
  stableIdFromKey(`bill-rem|${invoiceId}|${stepDays}`)

/** The open bills of which nobody was reminded at the latest step that has come. Earlier steps are past. */
export function listDueReminders(db: AppDatabase): ReminderCandidate[] {
  const today = todayKeyInZone(db)
  const steps = [...loadDuesSettings(db).reminderSteps].sort((a, b) => b - a)
  const due = queryAll<Pick<BillInvoice, 'id' | 'due_on'>>(
    db,
    `SELECT i.id, i.due_on FROM bill_invoices i WHERE ${OWED} AND i.deleted_at IS NULL AND i.app = 'VIVOV'
       AND ${inTheseBooks(db, 'i.location_id')} ORDER BY i.due_on, i.number`,
  ).flatMap(({ id, due_on }) => {
    const stepDays = steps.find(step => addDaysToKey(due_on, step) <= today)
    return stepDays === undefined ? [] : { invoiceId: id, stepDays }
  })
  return withoutSent(db, due)
}

function withoutSent(db: AppDatabase, candidates: readonly ReminderCandidate[]): ReminderCandidate[] {
  const unsent = new Map(candidates.map(candidate => [reminderId(candidate), candidate]))
  const sent = queryAll<{ id: string }>(
    db,
    "SELECT id FROM customer_reminders WHERE id IN (SELECT value FROM json_each(?)) AND +status = 'SENT'",
    [JSON.stringify([...unsent.keys()])],
  )
  for (const { id } of sent) unsent.delete(id)
  return [...unsent.values()]
}

/** Today's reminders, of the open bills that the officer may see and in their order. */
export function listReminderItems(
  context: ServiceContext,
  openBills: readonly DuesInvoiceRow[],
): BillReminderItem[] {
  const { db } = context
  const canUseCredit = allowedBillPaymentMethods(context).some(isPaidFromBalance)
  const candidates = new Map(listDueReminders(db).map(candidate => [candidate.invoiceId, candidate]))
  const today = parseIsoDate(todayKeyInZone(db))
  return openBills.flatMap(row => {
    const candidate = candidates.get(row.invoice.id)
    if (!candidate) return []
    const rest = formatRupiah(unpaidRest(row.invoice))
    const daysLate = daysBetween(parseIsoDate(row.invoice.due_on), today)
    return {
      ...candidate,
      title: owerLabel(row),
      subtitle: `${row.periodLabel}: ${rest}, ${daysLate} hari lewat jatuh tempo`,
      credit: canUseCredit ? freeCreditBalance(context, row.invoice.customer_id) : 0,
    }
  })
}

/** To be called once the chat has opened: no phone of the group offers this reminder again. */
export function markReminderSent(
  context: ServiceContext,
  { invoiceId, stepDays, message }: ReminderCandidate & { message: string },
): void {
  const { db, user } = context
  const { invoice } = requireDuesInvoiceRow(context, invoiceId)
  const id = reminderId({ invoiceId, stepDays })
  const now = nowIso()
  const reminder = {
    customer_id: invoice.customer_id,
    kind: `${invoice.app}_BILL`,
    due_at: addDaysToKey(invoice.due_on, stepDays),
    message,
    status: 'SENT',
    ref_type: 'bill_invoice',
    ref_id: invoiceId,
    sent_at: now,
    channel: 'WHATSAPP',
    user_id: user.id,
    updated_at: now,
  }
  if (queryOne(db, 'SELECT id FROM customer_reminders WHERE id = ?', [id]))
    updateRows(db, 'customer_reminders', reminder, 'id = ?', [id])
  else insertRow(db, 'customer_reminders', { id, ...reminder, created_at: now })
}
