import { expect, test } from 'vitest'
import { openDuesAutoShift } from '../../../cash/auto-shifts'
import { queryAll } from '../../../core/database'
import { aCsvFile, aTable } from '../../../testing/files'
import { aGroup, moveClock } from '../../../testing/group'
import { computeVivovBalances } from '../../ledger/balances'
import { generalFundId, listBookCashAccounts } from '../../ledger/funds'
import { saveOpeningBalances } from '../opening-balances'
import { recordOtherIncome } from '../other-income'
import { importOldCashBook } from './import-old-book'
import { planOldBookImport } from './plan-old-book'

const titles = 'tanggal;keterangan;masuk;keluar;pos_dana'

async function inOctober() {
  const group = await aGroup()
  moveClock('2026-10-15')
  return { ...group, accountId: listBookCashAccounts(group.db)[0].id }
}

test('the template becomes the months before the program, once', async () => {
  const { db, ask, accountId } = await inOctober()
  const file = await ask('cashbook', 'oldBookTemplate')
  expect(await ask('cashbook', 'previewOldBook', file)).toMatchObject({
    canSave: true,
    entries: 3,
    openings: [
      { name: 'Kas umum', amount: 4_930_000 },
      { name: 'Dana sosial & duka', amount: 2_100_000 },
    ],
    months: [
      { month: '2026-07', moneyIn: 3_400_000, moneyOut: 1_800_000, balance: 8_630_000 },
      { month: '2026-09', moneyIn: 0, moneyOut: 500_000, balance: 8_130_000 },
    ],
  })
  await expect(ask('cashbook', 'importOldBook', file, '')).rejects.toThrow('Akun kas/bank tidak ditemukan')
  expect(await ask('cashbook', 'importOldBook', file, accountId)).toBe(3)

  const { total, funds } = computeVivovBalances(db)
  expect(total).toBe(8_130_000)
  expect(funds.filter(({ balance }) => balance !== 0)).toMatchObject([
    { name: 'Kas umum', balance: 6_530_000 },
    { name: 'Dana sosial & duka', balance: 1_600_000 },
  ])
  expect(computeVivovBalances(db, '2026-07-04').total).toBe(10_430_000)
  expect(await ask('cashbook', 'tab', '2026-07')).toMatchObject({
    canImportOldBook: false,
    entries: [
      { date: '2026-07-05', title: 'Gaji satpam Juli', kind: 'OUT' },
      { date: '2026-07-03', title: 'Vivov warga Juli', kind: 'IN' },
    ],
  })
  await expect(ask('cashbook', 'importOldBook', file, accountId)).rejects.toThrow('sudah pernah diimpor')
})

test('a file of opening rows alone counts as the import too', async () => {
  const { db, ask, accountId } = await inOctober()
  const file = aCsvFile('Buku kas RT 05', titles, ';Saldo awal;1.000;;', '1/10/2026;SALDO AWAL bank;500;;')
  expect(await ask('cashbook', 'importOldBook', file, accountId)).toBe(0)
  await expect(ask('cashbook', 'importOldBook', file, accountId)).rejects.toThrow('sudah pernah diimpor')
  expect(computeVivovBalances(db).total).toBe(1500)
})

test('opening balances and the old book never count the same money twice', async () => {
  const { db, context, ask, accountId } = await inOctober()
  const bankId = listBookCashAccounts(db)[1].id
  const fundId = generalFundId(db)!
  const file = aCsvFile(titles, ';Saldo awal;700;;', '1/7/2026;Iuran;500;;', '2/7/2026;Air;;200;')
  saveOpeningBalances(context, { [accountId]: 900, [bankId]: 100 }, { [fundId]: 1000 })
  await expect(ask('cashbook', 'importOldBook', file, accountId)).rejects.toThrow(
    'Kosongkan dulu "Saldo awal"',
  )
  expect(await ask('cashbook', 'tab')).toMatchObject({ canImportOldBook: true, balances: { total: 1000 } })

  saveOpeningBalances(context, { [accountId]: 0, [bankId]: 0 }, { [fundId]: 0 })
  await ask('cashbook', 'importOldBook', file, accountId)
  const { accounts, funds } = await ask('cashbook', 'openingBalances')
  expect([accounts[0], funds[0]]).toMatchObject([{ amount: 1000 }, { amount: 1000 }])

  saveOpeningBalances(context, { [accountId]: 900, [bankId]: 150 }, { [fundId]: 1050 })
  expect(computeVivovBalances(db)).toMatchObject({
    total: 1050,
    accounts: [{ balance: 900 }, { balance: 150 }],
    funds: [{ balance: 1050 }, {}, {}],
  })
  expect(() => saveOpeningBalances(context, { [accountId]: 100, [bankId]: 950 }, { [fundId]: 1050 })).toThrow(
    'Pindah akun kas',
  )
})

test('two phones that take the same file write the same records, and equal rows stay two', async () => {
  const idsOnAPhone = async () => {
    const { db, context, accountId } = await inOctober()
    importOldCashBook(
      context,
      aTable(titles, ';Saldo awal;9;;', '1/7/2026;Air;;5;', '1/7/2026;Air;;5;'),
      accountId,
    )
    return queryAll(db, 'SELECT id FROM vivov_cash_links UNION SELECT id FROM account_transactions')
  }
  const ids = await idsOnAPhone()
  expect(ids).toHaveLength(5)
  expect(await idsOnAPhone()).toEqual(ids)
})

test('names what is wrong with each row, and saves none', async () => {
  const { db, context, accountId } = await inOctober()
  moveClock('2026-10-10')
  openDuesAutoShift(context)
  const income = { amount: 1000, fundId: generalFundId(db)!, method: 'CASH', kind: 'BAZAR', requestKey: 'k' }
  recordOtherIncome(context, income)
  moveClock('2026-10-15')
  const cases = {
    '9/10/2026;Air;5;;': [],
    '10/10/2026;Air;5;;': ['AFTER_START'],
    '10/10/2026;Saldo awal;5;;': [],
    '16/10/2026;Saldo awal;;5;': ['OPENING_OUT', 'FUTURE'],
    ';;5;5;Haji': ['TEXT', 'BOTH', 'FUND', 'DATE'],
    '1/7/2026;KTP 3201010101010001;-;;': ['NIK', 'NONE'],
    '1/7/2026;Air;lima;;': ['AMOUNT'],
  }
  const table = aTable(titles, ...Object.keys(cases))
  expect(planOldBookImport(context, table).rows.map(({ problems }) => problems)).toEqual(Object.values(cases))
  expect(() => importOldCashBook(context, table, accountId)).toThrow(
    'Baris 3: Tanggal sesudah mulai memakai aplikasi',
  )
  expect(() => importOldCashBook(context, aTable('tgl;debet', '1/7/2026;5'), accountId)).toThrow(
    'Kolom keterangan, keluar wajib ada di baris judul',
  )
  expect(computeVivovBalances(db).total).toBe(1000)
})
