/*
 * Runs recording, approving and cancelling of expenses, and moves between funds, against a real
 * test group and checks what is left in the books. Each test starts with 200,000 in the general
 * fund and 30,000 in the security fund, and the standard draft takes 100,000 from the latter, so
 * it has to borrow. Sari, the user of `group.context`, may approve, while the treasurer Wati may
 * only record. Refusals are matched by a part of their Indonesian message.
 */
import { beforeEach, expect, test } from 'vitest'
import { queryAll, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import type { ServiceContext } from '../../core/service-context'
import { vivovPhotoPath } from '../../group/photo-cloud'
import { aGroup, PIN, type TestGroup } from '../../testing/group'
import { computeVivovBalances } from '../ledger/balances'
import { fundIdFor, listBookCashAccounts } from '../ledger/funds'
import { loadExpenseDetail } from './answers/money-forms'
import { listExpensesAwaitingApproval, loadExpenseRecord } from './expense-records'
import { checkExpenseDraft, cleanExpenseText } from './expense-rules'
import { approveExpenseLater, cancelVivovExpense, type ExpenseDraft, recordVivovExpense } from './expenses'
import { moveBetweenFunds } from './fund-moves'
import { recordOtherIncome } from './other-income'

let group: TestGroup
/** May record money, but not approve. */
let treasurer: ServiceContext
let general: string
let security: string
/**
 * Valid as it stands, so a test changes just the field it is about. It has no photo, and at
 * 100,000 it passes only because of its `noReceiptReason`.
 */
let draft: ExpenseDraft

beforeEach(async () => {
  group = await aGroup()
  treasurer = group.as('CASHIER', 'Wati')
  const location = requireStoreLocationId(group.db)
  general = fundIdFor(location, 'UMUM')
  security = fundIdFor(location, 'KEAMANAN')
  receive(200_000, general)
  receive(30_000, security)
  const [{ id: accountId }] = listBookCashAccounts(group.db)
  draft = { amount: 100_000, purpose: 'Gaji satpam', fundId: security, accountId, noReceiptReason: 'hilang' }
})

/**
 * The fund's id doubles as the request key, which keeps the two receipts of the setup apart. A
 * second receipt for the same fund would need another key.
 */
const receive = (amount: number, fundId: string) =>
  recordOtherIncome(group.context, { requestKey: fundId, amount, fundId, kind: 'LAIN', method: 'CASH' })

/**
 * The balance of each fund in the order of the books, then the total. The general fund comes first
 * and the security fund third.
 */
const balances = () => {
  const { funds, total } = computeVivovBalances(group.db)
  return [...funds.map(({ balance }) => balance), total]
}

const byPin = (username: string, pin = PIN) => ({ username, pin })

test('a fund that holds too little borrows with the chair’s consent, and gets all back when it was a mistake', () => {
  const before = balances()
  const id = recordVivovExpense(treasurer, draft)
  const { number } = loadExpenseRecord(group.db, id)
  expect(listExpensesAwaitingApproval(group.db)).toMatchObject([
    { id, fundName: 'Dana keamanan', userName: 'Wati', noReceiptReason: 'hilang', waits: true },
  ])
  // The fund holds 30,000 of the 100,000, so the general fund lends 70,000. The loan is a fund
  // move of its own, still without an approver.
  expect(queryAll(group.db, 'SELECT amount_idr, reason, approved_by FROM vivov_fund_moves')).toEqual([
    { amount_idr: 70_000, reason: `Dipinjam dari Kas umum untuk ${number}`, approved_by: null },
  ])
  // The money counts before anybody approves: 200,000 - 70,000 leaves 130,000, and 30,000 + 70,000
  // - 100,000 leaves the security fund at 0.
  expect(balances()).toEqual([130_000, 0, 0, 130_000])

  const approve = (username: string, pin?: string) => approveExpenseLater(treasurer, id, byPin(username, pin))
  expect(() => approve('wati')).toThrow('Pengurus ini tidak bisa menyetujui')
  expect(() => approve('sari', '9999')).toThrow('Username atau PIN Ketua salah')
  approve('sari')
  expect(loadExpenseDetail(group.context, id)).toMatchObject({ approvedName: 'Sari', waits: false })
  // One consent covers the expense and its loan, so the approver must show up on the fund move
  // too.
  expect(queryOne(group.db, 'SELECT approved_by FROM vivov_fund_moves')).toEqual({
    approved_by: group.context.user.id,
  })
  expect(() => approve('sari')).toThrow('Uang keluar ini tidak menunggu persetujuan')

  cancelVivovExpense(treasurer, id, 'salah')
  expect(balances()).toEqual(before)
  // A second cancelling must not give the money back twice, hence the balances are compared once
  // more.
  expect(() => cancelVivovExpense(treasurer, id, 'salah')).toThrow('Pengeluaran sudah dibatalkan')
  expect(balances()).toEqual(before)
})

test('what the rules ask for depends on the amount and on what the fund holds', () => {
  const check = (amount: number, fundId = general, more = {}) =>
    checkExpenseDraft(treasurer, { amount, fundId, hasPhoto: true, ...more })
  const receipt =
    'Uang keluar mulai Rp100.000 wajib foto nota, atau pilih "Nota tidak ada" dan tulis alasannya'
  const noPhoto = { hasPhoto: false }
  // A photo or a reason is needed from exactly 100,000 on, so one rupiah less passes without
  // either.
  expect(check(99_999, general, noPhoto)).toMatchObject({ message: null, needsApproval: false })
  expect(check(100_000, general, noPhoto).message).toBe(receipt)
  // Spaces around a reason don't count: " ya " is two letters long, and three are needed.
  expect(check(100_000, general, { ...noPhoto, noReceiptReason: ' ya ' }).message).toBe(receipt)
  expect(check(0).message).toBe('Nominal harus lebih dari 0')
  // The general fund can't borrow from itself. It holds 200,000 and goes below zero, which alone
  // doesn't call for the chair; the amount does from 1,000,000 on.
  expect(check(999_999)).toMatchObject({ borrow: 0, generalGoesMinus: true, needsApproval: false })
  expect(check(1_000_000)).toMatchObject({ needsApproval: true })
  expect(check(30_000, security)).toMatchObject({ borrow: 0, needsApproval: false })
  // One rupiah more than the fund holds is enough to borrow, and any loan needs approval however
  // small the amount.
  expect(check(30_001, security)).toMatchObject({ borrow: 1, needsApproval: true })
})

test('whoever may approve does so while recording, unless somebody else could', () => {
  const large = { ...draft, amount: 1_000_000 }
  const approver = (id: string) => loadExpenseRecord(group.db, id).approvedName
  // Sari is the only one who could approve here, so her own recording counts as her consent.
  expect(approver(recordVivovExpense(group.context, large))).toBe('Sari')
  const chair = group.as('SUPERVISOR', 'Hendra')
  // Now that Hendra could approve as well, Sari's expense is still recorded but waits.
  // `approverAtHand` turns the refusal into null instead of letting it stop the recording.
  expect(approver(recordVivovExpense(group.context, large))).toBeNull()
  expect(approver(recordVivovExpense(group.context, large, byPin('hendra')))).toBe('Hendra')
  const waiting = recordVivovExpense(chair, large)
  expect(() => approveExpenseLater(chair, waiting)).toThrow('Minta Ketua mengisi username dan PIN-nya.')
  // Hendra recorded this one, so even his correct PIN isn't accepted for it.
  expect(() => approveExpenseLater(chair, waiting, byPin('hendra'))).toThrow('disetujui pengurus lain')
})

test('the receipt’s photo is kept with the expense', () => {
  const photo = new Uint8Array([1, 2, 3])
  const id = recordVivovExpense(treasurer, { ...draft, photo })
  const [{ id: photoId }] = queryAll<{ id: string }>(group.db, 'SELECT id FROM vivov_photos')
  const path = vivovPhotoPath(photoId)
  // The draft still carries the reason "hilang", but with a photo at hand it isn't stored.
  expect(loadExpenseDetail(group.context, id)).toMatchObject({ photos: [path], noReceiptReason: null })
  expect(group.files.get(path)).toEqual(photo)
  // When the file is gone from the device, the detail leaves the photo out instead of failing.
  group.files.delete(path)
  expect(loadExpenseDetail(group.context, id).photos).toEqual([])
})

test('two dates in a note are no identity number', () => {
  // The two dates hold 16 digits together, as many as an identity number, but not in one unbroken
  // run.
  const note = 'Gaji 01-11-2026 - 30-11-2026'
  expect(cleanExpenseText(note, 200, 'Catatan')).toBe(note)
})

// The photo is the telling case. It is one byte over 8 MiB and is refused only while being stored,
// after the expense, its share and its loan were written, so the transaction has to take all of
// them back. The other drafts fail before the transaction begins.
test.each<[string, Partial<ExpenseDraft>]>([
  ['Pilih untuk apa uangnya', { purpose: ' ' }],
  ['Pilih pos dana', { fundId: '' }],
  ['Akun kas/bank tidak ditemukan', { accountId: '' }],
  ['Dibayar ke paling banyak 60 huruf', { payee: 'x'.repeat(61) }],
  ['Catatan ini berisi 16 angka', { note: 'NIK 3201012345678901' }],
  ['Foto terlalu besar', { photo: new Uint8Array(8 * 1024 * 1024 + 1) }],
])('refused without a trace: %s', (message, changes) => {
  const before = balances()
  expect(() => recordVivovExpense(treasurer, { ...draft, ...changes })).toThrow(message)
  expect(queryAll(group.db, 'SELECT id FROM expenses')).toEqual([])
  expect(balances()).toEqual(before)
})

test('a collector takes no money out', () => {
  const collector = group.as('PETUGAS')
  const message = 'Penagih tidak bisa mencatat uang keluar'
  const move = { fromId: general, toId: security, amount: 1, reason: 'coba' }
  expect(() => recordVivovExpense(collector, draft)).toThrow(message)
  // No expense has the id "x". The collector must be turned away before anything is looked up.
  expect(() => cancelVivovExpense(collector, 'x', 'coba')).toThrow(message)
  expect(() => moveBetweenFunds(collector, move)).toThrow(message)
})

test('more than a fund holds moves only with the chair’s consent', () => {
  const move = { fromId: security, toId: general, amount: 30_000, reason: 'iuran salah pos' }
  // Moving exactly what the fund holds needs no consent.
  moveBetweenFunds(treasurer, move)
  expect(balances()).toEqual([230_000, 0, 0, 230_000])
  expect(() => moveBetweenFunds(treasurer, move)).toThrow('Pindah lebih dari saldo perlu disetujui Ketua')
  moveBetweenFunds(treasurer, { ...move, credentials: byPin('sari') })
  // With consent the giving fund may go below zero. The total stays at 230,000, because a move
  // only shifts money between funds.
  expect(balances()).toEqual([260_000, 0, -30_000, 230_000])
  // The security fund stands at -30,000 here. Taking -30,000 from it isn't more than it holds, so
  // the first case gets past the consent and reaches the check of the amount, which comes before
  // the one for equal funds.
  for (const [changes, message] of [
    [{ toId: move.fromId, fromId: move.fromId, amount: -30_000 }, 'Nominal harus lebih dari 0'],
    [{ fromId: general }, 'Pos dana asal dan tujuan harus berbeda'],
    [{ fromId: general, toId: security, reason: 'ya' }, 'Tulis alasan pindah pos dana'],
    [{ fromId: general, toId: security, reason: 'a.n. 3201234567890123' }, 'seperti NIK'],
    [{ toId: 'TITIPAN' }, 'Pilih pos dana'],
  ] as const)
    expect(() => moveBetweenFunds(treasurer, { ...move, ...changes })).toThrow(message)
})
