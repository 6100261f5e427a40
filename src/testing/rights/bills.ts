/*
 * Says who may see, change and collect bills, with the bill and payment of house B-1 as the
 * example.
 */
import { billViewers, managers, owner, type Rights, signedIn } from './askers'

/**
 * The collector is refused that bill's `detail`, but `ofMonth`, `byId`, `owingPayers` and `unpaid`
 * let him in, and there his answers are searched for what lies outside his block. The key 'next'
 * in `pay` differs from 'first', under which the known payment was made.
 */
export const bills: Rights<'bills'> = {
  writeDrafts: { may: signedIn, args: () => [] },
  ofMonth: { may: ['collector', ...billViewers], args: k => [k.month] },
  detail: { may: billViewers, args: k => [k.billId] },
  byId: { may: ['collector', ...billViewers], args: k => [[k.billId]] },
  issue: { may: managers, args: k => [k.billId] },
  issueAll: { may: managers, args: k => [[k.billId]] },
  message: { may: billViewers, args: k => [k.billId] },
  markSent: { may: billViewers, args: k => [k.billId] },
  owingPayers: { may: ['collector', ...billViewers], args: () => [] },
  paymentForm: { may: billViewers, args: k => [{ memberId: k.memberId }] },
  pay: { may: managers, args: k => [{ invoiceIds: [k.billId], amount: 1000, method: 'CASH', key: 'next' }] },
  cancelPayment: { may: owner, args: k => [k.paymentId, 'salah catat'] },
  keepBothPayments: { may: managers, args: k => [k.paymentId] },
  receiptMessage: { may: billViewers, args: k => [k.paymentId] },
  receiptPdf: { may: billViewers, args: k => [k.paymentId] },
  addLine: {
    may: managers,
    // An amount of 1 will do, as the test is about who may add the line.
    args: k => [k.billId, { kind: 'FEE', code: 'FEE:manual', label: 'Kursi', amountIdr: 1, note: '' }],
  },
  removeLine: { may: managers, args: k => [k.lineId, 'keliru'] },
  markChecked: { may: managers, args: k => [k.billId] },
  waiveLateFee: { may: owner, args: k => [k.billId, 1, 'sakit'] },
  unpaid: { may: ['collector', ...billViewers], args: () => [] },
  reminderMessage: { may: billViewers, args: k => [k.billId] },
  markReminderSent: { may: billViewers, args: k => [{ invoiceId: k.billId, stepDays: 3, message: '' }] },
}
