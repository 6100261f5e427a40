/*
 * Follows one house's March bill through drafts, issuing, discounts, payments, receipts, messages
 * and reminders. Before each test a new group gets house C-12 and a draft of two fees, whose id is
 * kept in `march`. The helpers read `group` and `march` when they are called, so they act on the
 * current test's bill. The clock is moved by hand, because due dates, reminders and printed times
 * depend on it.
 */
import { beforeEach, expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { listPossibleDuplicatePayments } from '../../billing/doubtful-payments'
import {
  addInvoiceLine,
  keepBothPayments,
  markInvoiceChecked,
  removeInvoiceLine,
} from '../../billing/edit-invoice'
import { listInvoiceLines, recomputeInvoiceTotals, requireBillInvoice } from '../../billing/invoices'
import { issueBillInvoice, issueReadyInvoices } from '../../billing/issue-invoices'
import { runBillSchedule } from '../../billing/schedules/schedule-runs'
import { buildScheduleInvoice } from '../../billing/schedules/special-invoices'
import { execute, insertRow, queryAll, updateRows } from '../../core/database'
import type { NewRow } from '../../core/schema/rows'
import { putSetting } from '../../core/settings'
import { saveSyncSettings } from '../../core/sync-settings'
import { ensureMemberTrackCodes } from '../../group/link-info'
import { PUBLIC_BASE_SETTING } from '../../group/resident-links'
import { saveDuesSettings } from '../../group/settings'
import { aBilledHouse } from '../../testing/billed-house'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { saveFeeCatalogEntry } from '../members/fees/fees'
import { loadBillDetail } from './answers/bill-detail'
import { loadUnpaidBills } from './answers/unpaid-bills'
import { billDays, draftNote } from './bill-words'
import { listDuesBillPeriods, requireDuesInvoiceRow } from './dues-invoices'
import { markInvoiceSent } from './issue-bills'
import { loadBill } from './kit-invoices'
import { payMemberInvoices } from './pay-member-invoices'
import { loadDuesPaymentReceipt, writeReceiptPdf } from './payment-receipt'
import { markReminderSent } from './reminders'
import { billWaText, paymentReceiptWaText, purposeBehindUntuk, reminderWaText } from './whatsapp/bill-texts'
import { greetingForHour, renderWaTemplate } from './whatsapp/wa-templates'

let group: TestGroup
let march: string

// The two fees make 75,000, the sum that most amounts below are measured against. The schedule is
// run for 5 March and the bill falls due on the 10th, so a test starts before the due date unless
// it moves the clock.
beforeEach(async () => {
  group = await aGroup()
  moveClock('2024-03-05')
  const fees = { keamanan: 50_000, sampah: 25_000 }
  aBilledHouse(group.context, { code: 'C-12', scheduleId: 's1', startOn: '2024-03-10', fees })
  ;[march] = runBillSchedule(group.context, 's1', '2024-03-05')
})

const status = () => loadBill(group.context, march).status
/**
 * Writes straight to the table, past the rules of the billing functions, to reach states that they
 * might not allow.
 */
const changeBill = (changes: Partial<NewRow<'bill_invoices'>>) =>
  updateRows(group.db, 'bill_invoices', changes, 'id = ?', [march])
/**
 * Both fee lines get the same detail, which is why a single flaw shows up as two warnings below.
 */
const changeLines = (detail: object) =>
  updateRows(group.db, 'bill_invoice_lines', { detail_json: JSON.stringify(detail) }, 'invoice_id = ?', [
    march,
  ])
/**
 * Takes cash for the March bill alone and returns the first result. Calls within a test use
 * different keys, so that they count as separate payments.
 */
const pay = (amount: number, key: string) =>
  payMemberInvoices(group.context, { invoiceIds: [march], amount, method: 'CASH', key })[0]

// The payments of 20,000 and 55,000 add up to exactly 75,000, so the first leaves the bill at PART
// and the second closes it. Issuing twice throws.
test('a bill goes from draft to paid, each time with the status that people need to see', () => {
  expect(status()).toBe('READY')
  issueBillInvoice(group.context, march)
  expect(() => issueBillInvoice(group.context, march)).toThrow('Tagihan ini sudah terbit')
  expect(status()).toBe('ISSUED')
  markInvoiceSent(group.context, march)
  expect(status()).toBe('SENT')
  pay(20_000, 'k-1')
  expect(status()).toBe('PART')
  pay(55_000, 'k-2')
  expect(status()).toBe('PAID')
})

// `spikeX10` holds tenths: 25 is shown as 2,5× and 30 as 3×, without a decimal. Issuing a batch
// skips such a draft and returns an empty list where it might have thrown.
test.each([
  [{ waiting: true }, ['MISSING', 'MISSING'], 'Vivov keamanan'],
  [{ spikeX10: 25 }, ['SPIKE', 'SPIKE'], 'Biaya lain naik 2,5×, cek lagi?'],
  [{ spikeX10: 30 }, ['SPIKE', 'SPIKE'], 'Biaya lain naik 3×, cek lagi?'],
])('a draft with %o must be looked at, and is passed over when all are issued', (detail, codes, text) => {
  changeLines(detail)
  const { status, warnings } = requireDuesInvoiceRow(group.context, march)
  expect([status, warnings.map(({ code }) => code), warnings[0].text]).toEqual(['CHECK', codes, text])
  expect(issueReadyInvoices(group.context, [march])).toEqual([])
})

// One device's edit leaves the draft READY; the second device's edit turns it to CHECK. The device
// codes are kept sorted, so A1 comes first though B2 wrote before it.
test('a draft that two phones changed waits for an officer to check it', () => {
  const add = (deviceCode: string, amountIdr: number) => {
    saveSyncSettings(group.db, { enabled: true, deviceCode })
    const line = {
      kind: amountIdr < 0 ? 'DISCOUNT' : 'FEE',
      code: 'X',
      label: ' Kunci ',
      amountIdr,
      note: '',
    }
    return addInvoiceLine(group.context, march, line)
  }
  const lineId = add('B2', 5000)
  expect(status()).toBe('READY')
  add('A1', -1000)
  expect(requireBillInvoice(group.db, march)).toMatchObject({ edited_devices_json: '["A1","B2"]', rev: 0 })
  expect(status()).toBe('CHECK')
  markInvoiceChecked(group.context, march)
  expect(status()).toBe('READY')

  issueBillInvoice(group.context, march)
  removeInvoiceLine(group.context, lineId, '')
  // The sum is 75,000 + 5,000 - 1,000, less the removed 5,000, which is 74,000. Edits to the draft
  // left `rev` at 0, and this change after issuing raises it to 1.
  expect(requireBillInvoice(group.db, march)).toMatchObject({ subtotal_idr: 74_000, rev: 1 })
  // The remaining lines keep their positions: the gap at 2 is where the removed line stood.
  expect(listInvoiceLines(group.db, march).map(line => line.sort)).toEqual([0, 1, 3])
  const [planned] = listInvoiceLines(group.db, march)
  expect(() => removeInvoiceLine(group.context, planned.id, '')).toThrow('Baris ini dihitung otomatis')
})

// The sign must fit the kind: a discount is negative and a fee is not. A discount of 750,000 has
// the right sign but exceeds the bill of 75,000, and a label of blanks counts as empty.
test.each([
  ['DISCOUNT', 5000, 'Potongan', 'Nominal baris tidak valid'],
  ['DISCOUNT', -750_000, 'Potongan', 'Potongan lebih besar dari tagihan'],
  ['FEE', -5000, 'Kunci', 'Nominal baris tidak valid'],
  ['GIFT', 5000, 'Kado', 'Jenis baris tidak dikenal'],
  ['FEE', 5000, '  ', 'Nama baris wajib diisi (maksimal 120 huruf)'],
])('refuses a line: %s of %i, named "%s"', (kind, amountIdr, label, message) => {
  const line = { kind, code: 'X', label, amountIdr, note: '' }
  expect(() => addInvoiceLine(group.context, march, line)).toThrow(message)
})

// With both lines the bill stands at 75,000 + 50,000 - 100,000 = 25,000. Without the charge it
// would be -25,000, so the discount has to go first.
test('a charge stays while a discount larger than the rest of the bill leans on it', () => {
  const line = { code: 'X', label: 'Kunci', note: '' }
  const charge = addInvoiceLine(group.context, march, { ...line, kind: 'FEE', amountIdr: 50_000 })
  const discount = addInvoiceLine(group.context, march, { ...line, kind: 'DISCOUNT', amountIdr: -100_000 })
  expect(() => removeInvoiceLine(group.context, charge, '')).toThrow('Potongan lebih besar dari tagihan')
  removeInvoiceLine(group.context, discount, '')
  removeInvoiceLine(group.context, charge, '')
  expect(requireBillInvoice(group.db, march).subtotal_idr).toBe(75_000)
})

/**
 * Takes a positive amount and stores it negated, as discount lines are negative. The returned line
 * id is what `removeInvoiceLine` needs.
 */
const discount = (amount: number) =>
  addInvoiceLine(group.context, march, {
    kind: 'DISCOUNT',
    code: 'DISCOUNT',
    label: 'Potongan',
    amountIdr: -amount,
    note: '',
  })

// After 60,000 of 75,000, only 15,000 is still open. A discount of one rupiah more is refused,
// while exactly 15,000 leaves nothing to pay and makes the bill PAID.
test('no discount takes a bill below what was paid of it', () => {
  issueBillInvoice(group.context, march)
  pay(60_000, 'part')
  expect(() => discount(15_001)).toThrow('yang sudah dibayar (Rp60.000)')
  discount(15_000)
  expect(status()).toBe('PAID')
})

// PAID can come about without any money: a discount of 75,000 brings the bill to nothing, and its
// line can still be removed, which reopens the bill. In the second half 70,000 is discounted and
// 5,000 really paid, and from then on the lines are fixed.
test('a discount that took away the whole of the wrong bill can go again, until money has come', () => {
  const { context, db } = group
  issueBillInvoice(context, march)
  const lines = () => loadBillDetail(context, march).lines.filter(({ canRemove }) => canRemove)
  discount(75_000)
  expect([status(), lines()]).toEqual(['PAID', [expect.objectContaining({ amount: -75_000 })]])
  removeInvoiceLine(context, lines()[0].id, 'rumah lain')
  expect([status(), requireBillInvoice(db, march).subtotal_idr]).toEqual(['ISSUED', 75_000])

  const line = discount(70_000)
  pay(5000, 'rest')
  expect([status(), lines()]).toEqual(['PAID', []])
  expect(() => removeInvoiceLine(context, line, '')).toThrow('Tagihan ini sudah lunas atau dibatalkan')
})

test('a draft whose fees fell under its discount waits; a bill of nothing asks for nothing', () => {
  const { context, db } = group
  discount(75_000)
  const setFee = (amount_idr: number) => {
    // This update goes past the billing functions, so the totals must be recomputed by hand or the
    // bill would keep its old sum.
    updateRows(db, 'bill_invoice_lines', { amount_idr }, "code = 'FEE:sampah'", [])
    recomputeInvoiceTotals(db, march)
  }
  // The fees now make 70,000 against a discount of 75,000, so the total is -5,000. An officer's
  // check can't clear that: the draft stays at CHECK, the batch skips it and issuing it alone
  // throws. At 25,000 the total is exactly 0, which may be issued.
  setFee(20_000)
  markInvoiceChecked(context, march)
  expect([status(), issueReadyInvoices(context, [march])]).toEqual(['CHECK', []])
  expect(() => issueBillInvoice(context, march)).toThrow('Potongan lebih besar dari tagihan C12-2403')
  setFee(25_000)
  issueBillInvoice(context, march)
  expect(billWaText(context, march)).toContain('Total Rp0, tidak ada yang perlu dibayar.')
})

// Drafts come nine days before the due day. For day 28 that is day 19 of the same month; for day 5
// it would fall in the month before, so the text counts days and names no date.
test.each([
  [28, 'tanggal 19', 'tanggal 19 dan jatuh tempo tanggal 28'],
  [5, '9 hari sebelum jatuh tempo', '9 hari sebelum jatuh tempo tanggal 5'],
])('with due day %i drafts are promised for "%s"', (dueDay, words, days) => {
  saveDuesSettings(group.db, { dueDay })
  saveFeeCatalogEntry(group.context, { label: 'Keamanan', mandatory: true, prices: {}, everyMonths: 1 })
  expect(billDays(group.db)).toBe(days)
  expect(draftNote(group.db)).toContain(`otomatis ${words} untuk`)
})

// The second payment has the same amount as the first, and that makes the pair suspicious even
// though the keys differ. The confirmation is given with the second payment's id.
test('equal payments are suspicious until an officer confirms the second', () => {
  issueBillInvoice(group.context, march)
  pay(10_000, 'k-1')
  const second = pay(10_000, 'k-2')
  expect(second.possibleDouble).toBe(true)
  expect(listPossibleDuplicatePayments(group.db, march)).toHaveLength(1)
  keepBothPayments(group.context, second.paymentId)
  expect(listPossibleDuplicatePayments(group.db, march)).toEqual([])
})

test('a payment that is recorded anew after its cancellation is no double', () => {
  issueBillInvoice(group.context, march)
  cancelBillPayment(group.context, pay(10_000, 'k-1').paymentId, 'Salah cara bayar')
  expect(pay(10_000, 'k-2').possibleDouble).toBe(false)
})

// Building the same period again rewrites the draft under the same id: two lines of 20,000 become
// two of 30,000, hence 60,000. Once issued, the bill is left alone and the builder returns
// undefined. A code needs the capital prefix and one to 40 characters behind it; the cases here
// are empty, lower case and 41 long.
test('a bill for something else than a month is written once it is issued', () => {
  const bill = (period: string, amountIdr = 20_000) => {
    const line = { kind: 'FEE', code: 'CAMPAIGN:hut-ri', label: 'HUT RI', amountIdr }
    return buildScheduleInvoice(group.context, 's1', { period, dueOn: '2024-08-10', lines: [line, line] })
  }
  const id = bill('X:hut-ri')!
  expect(bill('X:hut-ri', 30_000)).toBe(id)
  expect(requireBillInvoice(group.db, id)).toMatchObject({ number: 'C12-HUTRI', subtotal_idr: 60_000 })
  issueBillInvoice(group.context, id)
  expect(bill('X:hut-ri')).toBeUndefined()
  for (const code of ['X:', 'x:hutri', `X:${'a'.repeat(41)}`])
    expect(() => bill(code)).toThrow('Kode tagihan tidak valid')
})

test('times are those of the group: what is yesterday in UTC is today here', () => {
  issueBillInvoice(group.context, march)
  // At 06:30 on 10 March in the group's zone, seven hours ahead of UTC, it is still 23:30 on the
  // 9th in UTC. A date taken from UTC would therefore be a day early on the message and the
  // receipt.
  moveClock('2024-03-10T06:30')
  // The 80,000 paid is 5,000 more than the bill, and the receipt has to show that as credit while
  // nothing remains to pay.
  const { paymentId } = pay(80_000, 'k-1')
  markInvoiceSent(group.context, march)
  expect(loadBill(group.context, march).sentText).toMatch(/^Sudah dikirim 10 Mar 2024 06\.30$/)
  expect(paymentReceiptWaText(group.context, paymentId)).toBe(
    [
      'Terima kasih Bapak/Ibu (C-12). Pembayaran Rp80.000 untuk vivov Maret 2024 sudah kami terima.',
      '',
      'RT 05 Griya Melati',
      `KUITANSI ${loadDuesPaymentReceipt(group.context, paymentId).number}`,
      'Tanggal 2024-03-10',
      'Diterima dari C-12',
      'Tagihan C12-2403 (periode Maret 2024)',
      'Vivov keamanan: Rp50.000',
      'Vivov sampah: Rp25.000',
      'Kelebihan bayar (jadi saldo): Rp5.000',
      'Jumlah Rp80.000 (Tunai)',
      'Sisa tagihan Rp0',
      'Penerima Sari',
      'Dibuat dengan Lumeka Vivov',
    ].join('\n'),
  )
  // Latin-1 gives one character for each byte, so the PDF's bytes can be searched as text.
  expect(new TextDecoder('latin1').decode(writeReceiptPdf(group.context, paymentId))).toContain(
    '10 Maret 2024',
  )

  // The stored moment stays the same and only its display changes: WIT is two hours ahead of the
  // earlier zone, so 06.30 becomes 08.30.
  saveDuesSettings(group.db, { zone: 'WIT' })
  expect(loadBill(group.context, march).sentText).toMatch(/08\.30$/)
})

// The limit itself is still free of the note: 5,000,000 has none and 5,000,001 has it. The extra
// rupiah is added in the table, so the same payment serves for both sides of the limit.
test('a receipt of more than five million carries the note on stamp duty', () => {
  issueBillInvoice(group.context, march)
  const { paymentId } = pay(5_000_000, 'k-1')
  expect(loadDuesPaymentReceipt(group.context, paymentId).stampDutyNote).toBeUndefined()
  execute(group.db, 'UPDATE bill_payments SET amount_idr = amount_idr + 1 WHERE id = ?', [paymentId])
  const pdf = new TextDecoder('latin1').decode(writeReceiptPdf(group.context, paymentId))
  expect(pdf).toContain('tempelkan meterai')
  expect(pdf).toContain('kuitansi cetak.') // to its last word, though one line is too short for it
})

test('a bill by WhatsApp, for a month and for a campaign', () => {
  updateRows(group.db, 'customers', { name: 'Budi' }, 'id = ?', ['payer-C-12'])
  expect(billWaText(group.context, march)).toBe(
    [
      'Selamat pagi Budi (C-12),',
      'Vivov RT 05 Griya Melati bulan Maret 2024:',
      '- Vivov keamanan Rp50.000',
      '- Vivov sampah Rp25.000',
      'Total Rp75.000, mohon dibayar sebelum 10 Maret 2024.',
      'Terima kasih. Sari, Bendahara RT 05 Griya Melati',
    ].join('\n'),
  )
  // Once the due date has passed, the message names the end of the month, as it can't ask for
  // payment before a day that is gone.
  moveClock('2024-03-11') // the day by which to pay is over
  expect(billWaText(group.context, march)).toContain('mohon dibayar sebelum 31 Maret 2024.')
  const stamps = { created_at: 'now', updated_at: 'now' }
  const campaign = { id: 'c', code: 'hutri', name: 'Vivov HUT RI', purpose: 'Untuk lomba', ...stamps }
  insertRow(group.db, 'vivov_campaigns', campaign)
  // The part after `X:` matches the campaign's code, which is how the text finds its name and
  // purpose. The purpose already begins with "Untuk", and the word must not appear twice. The
  // campaign is not listed among the bill periods.
  changeBill({ period: 'X:hutri' })
  expect(billWaText(group.context, march)).toContain('mengumpulkan Vivov HUT RI untuk lomba.\n')
  expect(listDuesBillPeriods(group.context)).toEqual(['2024-03'])
})

// A line whose only placeholder has no value disappears, as with `{rekening}`, but a line where
// another placeholder is filled loses just the empty one, as with `{salam}`. Names are
// case-sensitive, so `{Nama}` stays as typed. Double spaces shrink to one, in values too.
test('a line of a text stays only when it has something to say', () => {
  const template = '{salam} {nama},\n\nTransfer ke {rekening}.\nHalo  {Nama}\n{rincian} '
  const values = { nama: 'Ibu  Ani', rincian: '- a\n- b' }
  expect(renderWaTemplate(template, values)).toBe('Ibu Ani,\n\nHalo {Nama}\n- a\n- b')
})

// `slice(8)` cuts off the word "Selamat" and its space. The hours lie on both sides of each
// change: 4, 11, 15 and 18 begin a new greeting.
test('greetings follow the clock', () => {
  const greetings = [3, 4, 10, 11, 14, 15, 17, 18].map(hour => greetingForHour('SELAMAT', hour).slice(8))
  expect(greetings).toEqual(['malam', 'pagi', 'pagi', 'siang', 'siang', 'sore', 'sore', 'malam'])
})

// A leading "untuk" is dropped, as the sentence brings its own. In the second case the purpose
// opens with a word that the name already has, and only the part behind "untuk" remains; "Beli
// semen" isn't in its name and stays. The first letter becomes small, except in an abbreviation
// such as HUT.
test.each([
  ['HUT RI', ' UNTUK  Lomba', 'lomba'],
  ['Santunan duka keluarga Slamet', 'Santunan untuk keluarga Slamet (A-1)', 'keluarga Slamet (A-1)'],
  ['Pos ronda', 'Beli semen untuk pos', 'beli semen untuk pos'],
  ['Lomba warga', 'HUT RI ke-80.', 'HUT RI ke-80'],
])('money for "%s" is collected "untuk" its purpose "%s"', (name, purpose, text) => {
  expect(purposeBehindUntuk(name, purpose)).toBe(text)
})

const BCA = { bank: 'BCA', number: '123', holder: 'Sari' }

// The four cases combine having a bank account or none with showing the QRIS or not. Without
// either, the sentence offers no way to pay and only points to the bill.
test.each([
  [[BCA], true, 'Transfer ke BCA 123 a.n. Sari atau QRIS di tautan ini:'],
  [[BCA], false, 'Transfer ke BCA 123 a.n. Sari. Tagihan bisa dilihat di tautan ini:'],
  [[], true, 'Bayar dengan QRIS di tautan ini:'],
  [[], false, 'Tagihan bisa dilihat di tautan ini:'],
])('with accounts %j and a QRIS %s a bill says "%s"', (transferAccounts, pagesShowQris, sentence) => {
  saveDuesSettings(group.db, { transferAccounts, pagesShowQris })
  saveSyncSettings(group.db, { enabled: true })
  // The message gets its link once there is a public base address and the members have their track
  // codes, so both are set up before the text is made.
  putSetting(group.db, PUBLIC_BASE_SETTING, { baseUrl: 'https://warga.example' }, '')
  ensureMemberTrackCodes(group.db)
  expect(billWaText(group.context, march)).toContain(`\n${sentence}\nhttps://`)
})

test('a bill that is sent again adds up, and only a month is called one', () => {
  issueBillInvoice(group.context, march)
  pay(50_000, 'k-1')
  expect(billWaText(group.context, march)).toContain(
    '- Vivov sampah Rp25.000\n- Sudah dibayar -Rp50.000\nTotal Rp25.000',
  )
  // The period still contains 2024-03, but its prefix makes it something else than a month, so the
  // reminder must not say "bulan". The open amount remains 75,000 - 50,000 = 25,000.
  changeBill({ period: 'O:2024-03' })
  expect(reminderWaText(group.context, march)).toContain(' untuk Tunggakan sebelum aplikasi Rp25.000 belum')
})

// C-2 is added after C-12 and must still come first. Comparing the codes as plain text would put
// C-12 ahead, so the number in the code has to count as a number.
test('reminders follow the houses as people walk past them', () => {
  aBilledHouse(group.context, { code: 'C-2', scheduleId: 's2', startOn: '2024-03-10', fees: { keamanan: 1 } })
  for (const id of [march, ...runBillSchedule(group.context, 's2', '2024-03-05')])
    issueBillInvoice(group.context, id)
  moveClock('2024-03-15')
  const titles = loadUnpaidBills(group.context).reminders.map(({ title }) => title)
  expect(titles).toEqual(['C-2 · Nama belum diisi', 'C-12 · Nama belum diisi'])
})

// The bill is due on 10 March. Four days later nothing is shown, and the fifth day brings step 5.
// On the 27th it is 17 days late, so the latest step reached is 15, and its date, 25 March, is
// what gets stored. Marking it twice leaves one row, and by May no further step has come up.
test('a bill is reminded of at the latest step that has come, once for all phones', () => {
  issueBillInvoice(group.context, march)
  const due = (day: string) => {
    moveClock(day)
    return loadUnpaidBills(group.context).reminders
  }
  expect(due('2024-03-14')).toEqual([])
  expect(due('2024-03-15')).toMatchObject([{ stepDays: 5, title: 'C-12 · Nama belum diisi' }])
  const [reminder] = due('2024-03-27')
  expect(reminder).toMatchObject({
    stepDays: 15,
    subtitle: 'Maret 2024: Rp75.000, 17 hari lewat jatuh tempo',
  })
  const message = reminderWaText(group.context, march)
  expect(message).toContain('vivov RT 05 Griya Melati bulan Maret 2024 Rp75.000 belum tercatat')
  markReminderSent(group.context, { ...reminder, message })
  markReminderSent(group.context, { ...reminder, message })
  expect(due('2024-05-01')).toEqual([])
  expect(queryAll(group.db, 'SELECT kind, due_at FROM customer_reminders')).toEqual([
    { kind: 'VIVOV_BILL', due_at: '2024-03-25' },
  ])
})

// Where `only` is given, it replaces the role's permissions, apart from `services.operate`, which
// is added each time. What may not be seen comes back as an empty name and a null phone, and the
// bill itself can still be read.
test.each([
  { who: 'the treasurer', role: 'CASHIER', only: undefined, name: 'Budi', phone: '081234567890' },
  { who: 'a collector', role: 'PETUGAS', only: undefined, name: 'Budi', phone: '081234567890' },
  { who: 'who may see customers', role: 'CASHIER', only: ['customers.view'], name: 'Budi', phone: null },
  { who: 'who may only take money', role: 'CASHIER', only: ['sales.checkout'], name: '', phone: null },
] as const)('what $who sees of the payer on a bill', ({ role, only, name, phone }) => {
  updateRows(group.db, 'customers', { name: 'Budi', phone: '081234567890' }, 'id = ?', ['payer-C-12'])
  const officer = group.as(role)
  const user = only ? { ...officer.user, permissions: new Set([...only, 'services.operate']) } : officer.user
  expect(requireDuesInvoiceRow({ ...officer, user }, march)).toMatchObject({ name, phone })
})

// The overpayment leaves 100,000 - 75,000 = 25,000 as credit. Issuing April's bill uses it up
// without a separate payment, so that bill is PART from the start. The call goes through
// `group.ask`, by the name of the action.
test('issuing all bills pays them from what their payers have left with the group', async () => {
  issueBillInvoice(group.context, march)
  pay(100_000, 'too-much')
  const [april] = runBillSchedule(group.context, 's1', '2024-04-05')
  expect(await group.ask('bills', 'issueAll', [april])).toEqual([april])
  expect(requireBillInvoice(group.db, april)).toMatchObject({ status: 'PART', paid_idr: 25_000 })
})
