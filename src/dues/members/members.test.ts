import { beforeEach, expect, test } from 'vitest'
import { requireBillInvoice } from '../../billing/invoices'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { type AppDatabase, execute, insertRow, queryAll, queryOne } from '../../core/database'
import { inBooksOf } from '../../core/device-location'
import { putSetting } from '../../core/settings'
import { saveSyncSettings } from '../../core/sync-settings'
import { autoMergeCustomersByPhone } from '../../customers/auto-merge'
import { customerCreditBalance, postCustomerCreditEntry } from '../../customers/credit'
import { createCustomer } from '../../customers/customers'
import { memberLinkById, PUBLIC_BASE_SETTING } from '../../group/resident-links'
import { runVivovSetup } from '../../setup/first-setup'
import type { AppError } from '../../shared/errors'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { setUpPricedHouses } from '../../testing/priced-houses'
import { createArisanGroup } from '../arisan/arisan-group'
import { applyCreditToInvoices, issueReadyBills } from '../bills/issue-bills'
import { quoteMemberPrepay } from '../bills/prepayment'
import { reminderWaText } from '../bills/whatsapp/bill-texts'
import { listVivovReliefs } from '../community/reliefs/reliefs'
import { addSecondContact, listMemberContacts } from './contacts'
import { defaultClassFor, listMemberClasses } from './fees/classes'
import { applyFeeChangeToMembers, listFeeCatalog, saveFeeCatalogEntry } from './fees/fees'
import type { MemberDraft } from './member-draft'
import { endMember, reactivateMember } from './member-end'
import { getVivovMember, listMemberBlocks, loadVivovMembers } from './members'
import { changeMainContact } from './move-in'
import { createMemberFromForm } from './save-member'
import { updateVivovMember } from './update-member'

/** A neighbourhood in which a lived-in house pays 50,000 a month and an empty one 20,000. */
let group: TestGroup

beforeEach(async () => {
  group = await aGroup()
  setUpPricedHouses(group.context)
})

const billsOf = (db: AppDatabase, code: string) =>
  Object.fromEntries(
    queryAll<{ period: string; total: number }>(
      db,
      `SELECT i.period, i.subtotal_idr AS total FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id
       JOIN vivov_members m ON m.id = s.ref_id WHERE m.code = ? AND i.deleted_at IS NULL ORDER BY i.period`,
      [code],
    ).map(({ period, total }) => [period, total]),
  )

test('a new house has its contact, and bills from the next month on', () => {
  const { db, context } = group
  const id = createMemberFromForm(context, { code: 'blok c 12', phone: '+62 812-3456-7890', note: ' ' })
  expect(getVivovMember(db, id)).toMatchObject({
    code: 'C-12',
    block: 'C',
    number: '12',
    contactName: 'Warga C-12',
    contactPhone: '081234567890',
    occupancy: 'DIHUNI',
    note: null,
  })
  expect(listMemberContacts(db, id)).toMatchObject([{ role: 'UTAMA', fromOn: '2025-01-10', toOn: null }])
  createMemberFromForm(context, { code: 'C-13', occupancy: 'KOSONG', firstBilledMonth: '2025-01' })
  moveClock('2025-02-05')
  generateDueDuesInvoices(context)
  expect(billsOf(db, 'C-12')).toEqual({ '2025-02': 50_000 })
  expect(billsOf(db, 'C-13')).toEqual({ '2025-01': 20_000, '2025-02': 20_000 })
})

test.each([
  ['Isi nomor rumah, mis. C-12', { code: ' ' }],
  ['Nomor rumah "C 1 NO 2" tidak dikenali. Tulis seperti C-12.', { code: 'C 1 NO 2' }],
  ['C-1 sudah terdaftar', { code: 'c1' }],
  ['Nama paling banyak 120 huruf', { name: 'x'.repeat(121) }],
  ['Nomor HP "0812" tidak sah', { phone: '0812' }],
  ['Catatan ini berisi 16 angka seperti NIK', { note: 'KTP 3201-2345.6789 0123' }],
  ['Catatan paling banyak 300 huruf', { note: 'x'.repeat(301) }],
  ['Status rumah tidak dikenal', { occupancy: 'DIJUAL' }],
  ['Ditagih ke tidak dikenal', { billTo: 'RT' }],
  ['Golongan tidak dikenal', { classId: 'x' }],
  ['Bulan mulai ditagih tidak valid', { firstBilledMonth: '2025-13' }],
])('refused: %s', (message, draft) => {
  const { db, context, as } = group
  createMemberFromForm(context, { code: 'C-1' })
  const customers = () => queryOne(db, 'SELECT COUNT(*) AS n FROM customers')
  const before = customers()
  expect(() => createMemberFromForm(context, { code: 'C-2', ...draft })).toThrow(message)
  expect(() => createMemberFromForm(as('PETUGAS'), { code: 'C-2' })).toThrow('tidak memiliki akses')
  expect(customers()).toEqual(before)
})

test('a change reaches the contact, and the numbers and prices of bills that are not out', () => {
  const { db, context } = group
  const id = createMemberFromForm(context, {
    code: 'C-12',
    phone: '081234567890',
    firstBilledMonth: '2025-01',
  })
  generateDueDuesInvoices(context)
  const [empty] = queryAll<{ id: string }>(
    db,
    "SELECT id FROM vivov_member_classes WHERE name = 'Rumah kosong'",
  )
  updateVivovMember(context, id, {
    code: 'C-14',
    name: '',
    phone: '',
    classId: empty.id,
    note: 'x'.repeat(301),
  })
  expect(getVivovMember(db, id)).toMatchObject({
    number: '14',
    contactName: 'Warga C-14',
    contactPhone: null,
  })
  moveClock('2025-02-02')
  generateDueDuesInvoices(context)
  expect(billsOf(db, 'C-14')).toEqual({ '2025-01': 20_000, '2025-02': 20_000 })
  expect(queryAll(db, 'SELECT number FROM bill_invoices ORDER BY period')).toEqual([
    { number: 'C14-2501' },
    { number: 'C14-2502' },
  ])
  createMemberFromForm(context, { code: 'C-12' })
  expect(() => updateVivovMember(context, id, { code: 'C-12' })).toThrow('C-12 sudah terdaftar')
})

test('another class holds from the first month on until a bill is out, and then from the next one', () => {
  const { db, context } = group
  const [livedIn, empty, , plot] = listMemberClasses(db).map(({ id }) => id)
  const add = (code: string, classId = livedIn) =>
    createMemberFromForm(context, { code, name: 'Ani', classId, firstBilledMonth: '2025-01' })
  const change = (id: string, classId: string) => updateVivovMember(context, id, { name: 'Ani', classId })
  const [atOnce, free, billed, away] = [add('A-1'), add('A-2', plot), add('A-3'), add('A-4')]
  change(atOnce, empty)
  endMember(context, away, 'BERHENTI')
  moveClock('2025-02-05')
  generateDueDuesInvoices(context)
  const january = "SELECT i.id FROM bill_invoices i WHERE number = 'A3-2501'"
  issueReadyInvoices(
    context,
    queryAll<{ id: string }>(db, january).map(({ id }) => id),
  )
  change(billed, empty)
  change(free, livedIn)
  moveClock('2025-03-05')
  reactivateMember(context, away)
  change(away, empty)
  moveClock('2025-04-05')
  generateDueDuesInvoices(context)
  expect(['A-1', 'A-2', 'A-3', 'A-4'].map(code => Object.values(billsOf(db, code)))).toEqual([
    [20_000, 20_000, 20_000, 20_000],
    [50_000, 50_000],
    [50_000, 50_000, 20_000, 20_000],
    [20_000, 20_000],
  ])
  expect(Object.keys(billsOf(db, 'A-4'))).toEqual(['2025-01', '2025-04'])
})

test('an officer who sees only dots does not write them over the number', () => {
  const { db, context } = group
  const id = createMemberFromForm(context, { code: 'C-12', phone: '081234567890' })
  const permissions = new Set(context.user.permissions)
  permissions.delete('customers.contact')
  const officer = { ...context, user: { ...context.user, permissions } }
  for (const phone of ['0812•••••890', '', '0856 1111 2222']) {
    updateVivovMember(officer, id, { name: 'Budi', phone })
    expect(getVivovMember(db, id)).toMatchObject({ contactName: 'Budi', contactPhone: '081234567890' })
  }
})

test('a member without a contact gets the one that was typed', () => {
  const { db, context } = group
  const id = createMemberFromForm(context, { code: 'C-12' })
  execute(db, 'UPDATE vivov_members SET customer_id = NULL WHERE id = ?', [id])
  expect(getVivovMember(db, id).contactName).toBe('')
  updateVivovMember(context, id, { name: 'Budi', phone: '0812 3456 7890' })
  const { customerId, scheduleId, ...member } = getVivovMember(db, id)
  expect(member).toMatchObject({ contactName: 'Budi', contactPhone: '081234567890' })
  expect(queryOne(db, 'SELECT customer_id AS id FROM bill_schedules WHERE id = ?', [scheduleId])).toEqual({
    id: customerId,
  })
})

test('a contact who was merged into another customer goes by what is known of that one', () => {
  const { db, context } = group
  const id = createMemberFromForm(context, { code: 'C-12', name: 'Budi', phone: '081200000000' })
  const before = getVivovMember(db, id)
  const survivor = createCustomer(context, { name: 'Budi S', phone: '0812 3456 7890' })
  execute(db, 'UPDATE customers SET merged_into = ? WHERE id = ?', [survivor, before.customerId])
  expect(getVivovMember(db, id)).toMatchObject({ contactName: 'Budi S', contactPhone: '0812 3456 7890' })
  const relief = { id: 'r', member_id: id, fee_code: 'keamanan', mode: 'FREE', reason: 'Sakit' }
  insertRow(db, 'vivov_reliefs', { ...relief, created_at: '', updated_at: '' })
  expect(listVivovReliefs(db)).toMatchObject([{ contactName: 'Budi S' }])
  updateVivovMember(context, id, { name: 'Budi Santoso', phone: '081234567890' })
  expect(listMemberContacts(db, id)).toMatchObject([{ name: 'Budi Santoso', customerId: survivor }])
  expect(queryOne(db, 'SELECT customer_id AS id FROM bill_schedules')).toEqual({ id: survivor })
})

const giveCredit = (memberId: string, amount: number) => {
  const customerId = getVivovMember(group.db, memberId).customerId!
  postCustomerCreditEntry(group.context, { customerId, amount, kind: 'TOPUP', note: '' })
}

/** Name and credit of whoever pays for each of them, also after an automatic merge. */
const payersOf = (...memberIds: string[]) => {
  const { db, context } = group
  autoMergeCustomersByPhone(db, { fullScan: true })
  return memberIds.map(id => {
    const { contactName, customerId } = getVivovMember(db, id)
    return [contactName, customerCreditBalance(context, customerId!)]
  })
}

const questionAbout = (memberId: string, draft: MemberDraft) => {
  try {
    updateVivovMember(group.context, memberId, draft)
  } catch (error) {
    return (error as AppError).data
  }
  return undefined
}

const phone = '081234567890'

test('a tenant or newcomer with the number of an owner gets neither his name nor his money', () => {
  const { context } = group
  const owner = createMemberFromForm(context, { code: 'A-1', name: 'Budi', phone })
  giveCredit(owner, 100_000)
  const his = createMemberFromForm(context, { code: 'A-2', name: 'budi', phone: '+62 812-3456-7890' })
  const tenants = createMemberFromForm(context, { code: 'A-3', name: 'Tuti', phone })
  const newcomers = createMemberFromForm(context, { code: 'A-4', name: 'Joko' })
  changeMainContact(context, newcomers, { name: 'Sari', phone })
  expect(payersOf(owner, his, tenants, newcomers)).toEqual([
    ['Budi', 100_000],
    ['Budi', 100_000],
    ['Tuti', 0],
    ['Sari', 0],
  ])
})

test('a nameless house gets its first name without a question, and keeps its credit under a known number', () => {
  const budi = createMemberFromForm(group.context, { code: 'A-1', name: 'Budi', phone })
  const [known, unknown] = ['A-2', 'A-3'].map(code => createMemberFromForm(group.context, { code }))
  for (const id of [known, unknown]) giveCredit(id, 20_000)
  updateVivovMember(group.context, known, { name: 'Pak Budi', phone })
  updateVivovMember(group.context, unknown, { name: 'Ani', phone: '081200000000' })
  expect(payersOf(budi, known, unknown)).toEqual([
    ['Budi', 0],
    ['Pak Budi', 20_000],
    ['Ani', 20_000],
  ])
  // A number tells who somebody is as well as a name.
  const reached = createMemberFromForm(group.context, { code: 'A-4', phone: '081311110000' })
  giveCredit(reached, 20_000)
  expect(questionAbout(reached, { name: 'Budi', phone })).toMatchObject({
    change: 'Dulu Warga A-4, sekarang Budi.',
  })
})

test('two households that are reached by one phone stay two, and nobody is asked', () => {
  const budi = createMemberFromForm(group.context, { code: 'A-1', name: 'Budi', phone })
  const ani = createMemberFromForm(group.context, { code: 'A-2', name: 'Ani' })
  giveCredit(ani, 215_000)
  updateVivovMember(group.context, ani, { name: 'Ani', phone })
  expect(payersOf(budi, ani)).toEqual([
    ['Budi', 0],
    ['Ani', 215_000],
  ])
})

test('whose number the arisan knows under her husband keeps her credit, and he his name', () => {
  const { db, context } = group
  const ani = createMemberFromForm(context, { code: 'A-2', name: 'Ani' })
  giveCredit(ani, 215_000)
  const arisan = createArisanGroup(context, 'Arisan PKK')
  const budi = inBooksOf(db, arisan, () => createMemberFromForm(context, { name: 'Budi', phone }))
  updateVivovMember(context, ani, { name: 'Ani', phone })
  expect(payersOf(budi, ani)).toEqual([
    ['Budi', 0],
    ['Ani', 215_000],
  ])
  // The other way round, too.
  const joko = createMemberFromForm(context, { code: 'A-3', name: 'Joko', phone: '081211110000' })
  const wife = { name: 'Bu Joko', phone: '081211110000' }
  const buJoko = inBooksOf(db, arisan, () => createMemberFromForm(context, wife))
  expect(payersOf(joko, buJoko).map(([name]) => name)).toEqual(['Joko', 'Bu Joko'])
})

test.each(['the form', '"Warga baru"'])(
  'a new family, noted in %s, owes and owns nothing of the old one',
  way => {
    const { db, context } = group
    saveSyncSettings(db, { enabled: true })
    putSetting(db, PUBLIC_BASE_SETTING, { baseUrl: 'https://warga.example' }, '')
    const id = createMemberFromForm(context, {
      code: 'A-1',
      name: 'Budi',
      phone,
      firstBilledMonth: '2025-01',
    })
    const [old] = issueReadyInvoices(context, generateDueDuesInvoices(context))
    giveCredit(id, 60_000)
    const [budi, page] = [getVivovMember(db, id).customerId!, memberLinkById(db, id)!]
    expect(reminderWaText(context, old)).toContain(page)

    const draft = { name: 'Ani', phone }
    if (way === 'the form') {
      expect(questionAbout(id, draft)).toMatchObject({
        change: 'Dulu Budi, sekarang Ani.',
        ifNo: 'Bukan: tunggakan, saldo, dan nomor HP tetap milik Budi. Yang baru ditagih mulai Februari 2025: Rumah dihuni, Rp50.000.',
      })
      updateVivovMember(context, id, draft, false)
    } else changeMainContact(context, id, { name: 'Ani' })

    moveClock('2025-02-05')
    const [next] = issueReadyBills(context, generateDueDuesInvoices(context))
    expect([old, next].map(bill => requireBillInvoice(db, bill))).toMatchObject([
      { customer_id: budi, status: 'ISSUED' },
      { customer_id: getVivovMember(db, id).customerId, status: 'ISSUED' },
    ])
    expect([getVivovMember(db, id).contactPhone, customerCreditBalance(context, budi)]).toEqual([
      null,
      60_000,
    ])
    // Nor does the old family get to see the page of the new one.
    expect(reminderWaText(context, next)).toContain(memberLinkById(db, id))
    expect(reminderWaText(context, next)).not.toContain(page)
    expect(reminderWaText(context, old)).not.toContain('/c/')
  },
)

test('a tenant who is typed at one house of an owner gets the bills of that one', () => {
  const { db, context } = group
  const houses = ['A-1', 'A-2', 'A-3'].map(code =>
    createMemberFromForm(context, { code, name: 'Budi', phone }),
  )
  const tenant = { name: 'Tuti', phone: '081300000000' }
  expect(questionAbout(houses[1], tenant)).toMatchObject({
    ifYes: 'Sama atau sekeluarga: tunggakan dan saldo ikut. A-1, A-3 juga berubah.',
  })
  // Nor is the name needed: the number alone may be a tenant's.
  expect(questionAbout(houses[1], { name: 'Budi', phone: tenant.phone })).toMatchObject({
    change: 'Nomor Budi berubah.',
  })
  updateVivovMember(context, houses[1], tenant, false)
  expect(houses.map(id => getVivovMember(db, id).contactPhone)).toEqual([phone, tenant.phone, phone])
})

test('who moved out pays no bill of the next residents, though it was drafted before', () => {
  const { db, context } = group
  const id = createMemberFromForm(context, { code: 'C-12', name: 'Budi', firstBilledMonth: '2025-01' })
  const budi = getVivovMember(db, id).customerId!
  postCustomerCreditEntry(context, { customerId: budi, amount: 80_000, kind: 'TOPUP', note: '' })
  moveClock('2025-02-05')
  const drafts = generateDueDuesInvoices(context)
  changeMainContact(context, id, { name: 'Ani' })
  applyCreditToInvoices(context, issueReadyInvoices(context, drafts))
  expect(queryAll(db, 'SELECT period, status FROM bill_invoices ORDER BY period')).toEqual([
    { period: '2025-01', status: 'PAID' },
    { period: '2025-02', status: 'ISSUED' },
  ])
  expect(customerCreditBalance(context, budi)).toBe(30_000)
})

test('the house remembers who lived there', () => {
  const { db, context } = group
  const id = createMemberFromForm(context, { code: 'C-12', name: 'Budi', phone: '081234567890' })
  addSecondContact(context, id, { name: 'Ani', phone: '081234567890' })
  moveClock('2025-03-01')
  addSecondContact(context, id, { name: 'Tuti' })
  moveClock('2025-04-01')
  changeMainContact(context, id, { name: 'Budi' })
  autoMergeCustomersByPhone(db, { fullScan: true })
  expect(listMemberContacts(db, id).map(({ role, name, toOn }) => [role, name, toOn])).toEqual([
    ['UTAMA', 'Budi', null],
    ['KEDUA', 'Tuti', '2025-04-01'],
    ['KEDUA', 'Ani', '2025-03-01'],
    ['UTAMA', 'Budi', '2025-04-01'],
  ])
})

test('who left owes this month but none of those until the return', () => {
  const { db, context } = group
  const id = createMemberFromForm(context, { code: 'C-12', name: 'Ani', firstBilledMonth: '2025-01' })
  moveClock('2025-02-05')
  endMember(context, id, 'PINDAH', ' Ke Bandung ')
  expect(getVivovMember(db, id)).toMatchObject({
    status: 'PINDAH',
    occupancy: 'PINDAH',
    leftOn: '2025-02-05',
  })
  expect(() => endMember(context, id, 'BERHENTI')).toThrow('C-12 sudah tidak aktif')
  moveClock('2025-05-05')
  generateDueDuesInvoices(context)
  reactivateMember(context, id)
  expect(getVivovMember(db, id)).toMatchObject({ status: 'AKTIF', occupancy: 'DIHUNI', leftOn: null })
  // New prices for everybody, from the month in which this member is still free.
  applyFeeChangeToMembers(context, '2025-05')
  moveClock('2025-06-05')
  generateDueDuesInvoices(context)
  expect(Object.keys(billsOf(db, 'C-12'))).toEqual(['2025-01', '2025-02', '2025-06'])
  endMember(context, id, 'BERHENTI')
  expect(getVivovMember(db, id).occupancy).toBe('DIHUNI')
  reactivateMember(context, id)
  moveClock('2025-07-05')
  generateDueDuesInvoices(context)
  expect(Object.keys(billsOf(db, 'C-12')).slice(3)).toEqual(['2025-07'])
})

test('a bill that waits to be issued follows every change at once', () => {
  const { db, context } = group
  runVivovSetup(context, { address: '', area: '', fees: [], houses: [], startMonth: '2025-01', dueDay: 5 })
  moveClock('2025-01-28') // the drafts of February are written
  const id = createMemberFromForm(context, { code: 'C-12', name: 'Ani', firstBilledMonth: '2025-01' })
  expect(billsOf(db, 'C-12')).toEqual({ '2025-01': 50_000, '2025-02': 50_000 })
  const [{ id: feeId, prices, ...fee }] = listFeeCatalog(db)
  const dearer = Object.fromEntries(Object.entries(prices).map(([classId, price]) => [classId, price * 2]))
  saveFeeCatalogEntry(context, { ...fee, prices: dearer, everyMonths: 1 }, feeId)
  applyFeeChangeToMembers(context, '2025-01')
  expect(billsOf(db, 'C-12')).toEqual({ '2025-01': 100_000, '2025-02': 100_000 })
  // Who may manage members may issue their bills, too.
  const permissions = new Set(context.user.permissions)
  permissions.delete('services.operate')
  const secretary = { ...context, user: { ...context.user, permissions } }
  updateVivovMember(secretary, id, { name: 'Ani', classId: defaultClassFor(db, 'RUMAH', 'KOSONG') })
  expect(billsOf(db, 'C-12')).toEqual({ '2025-01': 40_000, '2025-02': 40_000 })
  endMember(context, id, 'PINDAH')
  expect(billsOf(db, 'C-12')).toEqual({ '2025-01': 40_000 })
  reactivateMember(context, id)
  expect(billsOf(db, 'C-12')).toEqual({ '2025-01': 40_000, '2025-02': 40_000 })
})

test('members are found by code, name or telephone', () => {
  const { db, context } = group
  createMemberFromForm(context, { code: 'A-10', name: 'Siti', phone: '0812 0000 1010' })
  createMemberFromForm(context, { code: 'A-2', name: 'Budi 10', phone: '0812 9999 0000' })
  createMemberFromForm(context, { code: '7', name: 'Ani' })
  const found = (search: string) => loadVivovMembers(db, { search }).map(({ code }) => code)
  expect(['', ' SITI ', '10', '101', '0812'].map(found)).toEqual([
    ['7', 'A-2', 'A-10'],
    ['A-10'],
    ['A-2', 'A-10'],
    ['A-10'],
    ['A-2', 'A-10'],
  ])
  expect(listMemberBlocks(db)).toEqual(['', 'A'])
})

test('who has just returned can pay ahead', () => {
  const { context } = group
  const id = createMemberFromForm(context, { code: 'C-1' })
  endMember(context, id, 'BERHENTI')
  moveClock('2025-05-20')
  reactivateMember(context, id)
  expect(quoteMemberPrepay(context, id, 3).periods.map(({ period }) => period)).toEqual([
    '2025-06',
    '2025-07',
    '2025-08',
  ])
})

test('two persons share no number', async () => {
  const { context } = await aGroup({ kind: 'KOMUNITAS' })
  const budi = createMemberFromForm(context, { name: 'Budi', phone })
  const ani = createMemberFromForm(context, { name: 'Ani' })
  const taken = 'Nomor telepon sudah dipakai pelanggan "Budi"'
  expect(() => createMemberFromForm(context, { name: 'Cici', phone })).toThrow(taken)
  expect(() => updateVivovMember(context, ani, { name: 'Ani', phone })).toThrow(taken)
  updateVivovMember(context, budi, { name: 'Budi Santoso', phone })
})
