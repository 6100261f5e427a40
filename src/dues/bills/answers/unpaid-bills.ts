/*
 * Reads the open bills once and makes both the reminders and the overdue groups from those same
 * rows. Each bill lands in one bucket by its days past due, and buckets without bills are left
 * out.
 */
import type { ServiceContext } from '../../../core/service-context'
import { todayKeyInZone } from '../../../group/settings'
import { daysBetween, parseIsoDate } from '../../../shared/dates'
import { noOpenBillText } from '../bill-words'
import { listOpenDuesInvoices } from '../dues-invoices'
import { toKitInvoices } from '../kit-invoices'
import { listReminderItems } from '../reminders'

/**
 * Must stay in rising order, as the first limit that fits wins. The endless last one guarantees a
 * match, on which the non-null assertion below relies.
 */
const agingBuckets = [
  { code: 'CURRENT', label: 'Belum jatuh tempo', upToDays: 0 },
  { code: 'D1_30', label: 'Lewat 1–30 hari', upToDays: 30 },
  { code: 'D31_60', label: 'Lewat 31–60 hari', upToDays: 60 },
  { code: 'D60_PLUS', label: 'Lewat > 60 hari', upToDays: Number.POSITIVE_INFINITY },
] as const

export const agingBucketOf = (dueOn: string, today: string) => {
  // Positive once the due date has passed: due 4 April and read on 5 April gives 1, so D1_30. Zero
  // or less is CURRENT.
  const daysLate = daysBetween(parseIsoDate(dueOn), parseIsoDate(today))
  return agingBuckets.find(({ upToDays }) => daysLate <= upToDays)!
}

/** Whom to remind today, and everything that is owed, by how long it is overdue. */
export function loadUnpaidBills(context: ServiceContext) {
  const today = todayKeyInZone(context.db)
  const rows = listOpenDuesInvoices(context)
  const open = toKitInvoices(context, rows)
  return {
    reminders: listReminderItems(context, rows),
    /** Other phones learn what this one has sent. */
    isShared: !context.barrierTo('sync'),
    noBillText: noOpenBillText(context.db),
    total: open.reduce((total, { rest }) => total + rest, 0),
    buckets: agingBuckets
      .map(bucket => ({
        code: bucket.code,
        label: bucket.label,
        bills: open.filter(bill => agingBucketOf(bill.dueOn, today) === bucket),
      }))
      .filter(({ bills }) => bills.length > 0),
  }
}
