/*
 * Fills a group through the real services, so that the `args` of the rights tables have something
 * existing to name. House A-1 lies in the collector's block and B-1 outside it; the ids answered
 * belong mostly to B-1, whose name, phone and note must not reach those without the right. The
 * order matters, as later steps use the ids of earlier ones.
 */
import { addInvoiceLine } from '../../billing/edit-invoice'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { findOpenStaffShift } from '../../cash/shifts'
import { queryOne } from '../../core/database'
import { issueArisanRoundDeposits } from '../../dues/arisan/deposits'
import { drawArisanRound } from '../../dues/arisan/turns'
import { issueReadyBills } from '../../dues/bills/issue-bills'
import { payMemberInvoices } from '../../dues/bills/pay-member-invoices'
import { setCollectorBlocks } from '../../dues/cashbook/collectors/collectors'
import { recordVivovExpense } from '../../dues/cashbook/expenses'
import { listExpensePhotoIds } from '../../dues/cashbook/photos'
import { createAnnouncement } from '../../dues/community/announcements/announcements'
import { createCampaign } from '../../dues/community/campaigns/create-campaign'
import { requestVivovRelief } from '../../dues/community/reliefs/request-relief'
import { generalFundId, listBookCashAccounts } from '../../dues/ledger/funds'
import { createMemberFromForm } from '../../dues/members/save-member'
import { vivovPhotoPath } from '../../group/photo-cloud'
import { runVivovSetup } from '../../setup/first-setup'
import { anArisan } from '../arisan'
import type { TestGroup } from '../group'

/** Of house B-1, outside the collector's block. */
export const secrets = { name: 'Budiman', phone: '081234567890', note: 'Sering dinas malam' }

/** Gives the group something of everything to ask about; answers the ids. Bill and payment are those of house B-1. */
export function fillWithKnownThings({ db, context: owner, as }: TestGroup) {
  const month = '2025-01'
  runVivovSetup(owner, {
    address: '',
    area: '',
    fees: [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }],
    houses: [{ block: 'A', first: 1, last: 1 }],
    startMonth: month,
  })
  // Entered by itself, since the houses of the set-up above carry no name, phone or note. It must
  // come before the bills are generated to get one for January.
  const memberId = createMemberFromForm(owner, { code: 'B-1', ...secrets, firstBilledMonth: month })
  // Officers are named after their role, so a later `as('PETUGAS')` finds this same collector.
  setCollectorBlocks(owner, as('PETUGAS').user.id, ['A'])
  issueReadyBills(owner, generateDueDuesInvoices(owner))
  // A-1 may be billed in the same run, so the bill is picked by its number, which starts with the
  // house code without its hyphen.
  const billId = queryOne<{ id: string }>(db, "SELECT id FROM bill_invoices WHERE number LIKE 'B1-%'")!.id
  const line = { kind: 'FEE', code: 'FEE:manual', label: 'Tenda', amountIdr: 5000, note: '' }
  const lineId = addInvoiceLine(owner, billId, line)
  const treasurer = as('CASHIER')
  // Less than the monthly fee of 50,000, so the bill has a payment and still something owing.
  payMemberInvoices(treasurer, { invoiceIds: [billId], amount: 20_000, method: 'CASH', key: 'first' })
  // Needs no condition while this is the only payment; one made earlier would have to be told
  // apart here.
  const payment = queryOne<{ id: string; sale_id: string }>(db, 'SELECT id, sale_id FROM bill_payments')!
  const fundId = generalFundId(db)!
  const accountId = listBookCashAccounts(db)[0].id
  // One byte is photo enough: it gives the expense a photo id, from which `expensePhoto` is made
  // below.
  const expense = { amount: 1000, purpose: 'Sapu', fundId, accountId, photo: new Uint8Array([1]) }
  const expenseId = recordVivovExpense(owner, expense)
  const campaignId = createCampaign(owner, {
    name: 'Santunan duka',
    purpose: 'Untuk keluarga',
    mandatory: false,
  })
  // The secret note is the reason here as well, so it could also leak through the relief request.
  requestVivovRelief(owner, { memberId, feeCode: 'keamanan', form: 'FREE', reason: secrets.note })
  // The member of B-1 is entered twice, so whichever turn is drawn is his.
  const arisan = anArisan(owner, [memberId, memberId])
  issueArisanRoundDeposits(owner, arisan.rounds[0])
  drawArisanRound(owner, arisan.rounds[0])
  return {
    announcementId: createAnnouncement(owner, {
      title: 'Banjir',
      body: '',
      level: 'DARURAT',
      target: { mode: 'BLOK', blocks: ['B'] },
    }),
    arisanId: arisan.id,
    roundId: arisan.rounds[0],
    campaignId,
    month,
    memberId,
    billId,
    lineId,
    paymentId: payment.id,
    saleId: payment.sale_id,
    /** The treasurer's. */
    shiftId: findOpenStaffShift(treasurer)!.id,
    fundId,
    accountId,
    expenseId,
    expensePhoto: vivovPhotoPath(listExpensePhotoIds(db, expenseId)[0]),
  }
}

/**
 * Taken from what is returned, so an `args` that names a removed id no longer compiles.
 */
export type Known = ReturnType<typeof fillWithKnownThings>
