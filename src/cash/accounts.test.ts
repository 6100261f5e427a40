/*
 * Checks which account money lands on and how transfers move it, against a fresh group for each
 * test. The set-up resolves the store's drawer and the bank account once, and the tests then
 * change rows directly to force fallbacks and refusals. The last two follow transfers through the
 * ledger and an open shift, up to the count that closes it.
 */
import { beforeEach, expect, test } from 'vitest'
import { execute, insertRow, queryAll, queryOne } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import type { ServiceContext } from '../core/service-context'
import { putSetting } from '../core/settings'
import { aGroup, type TestGroup } from '../testing/group'
import { ensureLocationDrawerAccount, resolvePaymentCashAccountId } from './accounts'
import { loadOwnShift } from './own-shift'
import { closeOwnShift } from './shift-close'
import { openShift } from './shifts'
import { transferBetweenAccounts } from './transfers'

let group: TestGroup
let owner: ServiceContext
let drawer: string
let bank: string
beforeEach(async () => {
  group = await aGroup()
  owner = group.context
  drawer = ensureLocationDrawerAccount(group.db, requireStoreLocationId(group.db))
  bank = resolvePaymentCashAccountId(group.db, 'TRANSFER')
})

function addAccount(id: string, type: string, location_id: string | null = null) {
  insertRow(group.db, 'cash_accounts', {
    id,
    name: id,
    type,
    location_id,
    created_at: '2025',
    updated_at: '2025',
  })
}

test('the first drawer belongs to the default location; any other gets one of its own', () => {
  const { db } = group
  const names = () => queryAll(db, "SELECT name, version FROM cash_accounts WHERE type = 'CASH_DRAWER'")
  // Version 2 shows that the default location took over the existing drawer by a revision; the
  // drawer inserted for L2 below starts at version 1.
  expect(names()).toEqual([{ name: 'Laci Kasir', version: 2 }])
  insertRow(db, 'locations', { id: 'L2', name: 'Arisan', created_at: '2025', updated_at: '2025' })
  expect(ensureLocationDrawerAccount(db, 'L2')).toBe('drawer-L2')
  expect(names()).toContainEqual({ name: 'Kas outlet Arisan', version: 1 })
  // The other phone deleted it: its id stays taken.
  execute(db, "UPDATE cash_accounts SET deleted_at = 'x' WHERE id = ?", ['drawer-L2'])
  // The search for a drawer skips deleted rows, so this reaches the creating step, which finds the
  // id in use and returns it instead of inserting it twice.
  expect(ensureLocationDrawerAccount(db, 'L2')).toBe('drawer-L2')
})

test('each way to pay has its account', () => {
  const { db } = group
  const choose = (accounts: Record<string, string>) =>
    putSetting(db, 'finance.paymentAccounts', accounts, 'x')
  addAccount('elsewhere', 'CASH_DRAWER', 'L9')
  addAccount('box', 'CASH')
  expect(resolvePaymentCashAccountId(db, 'CASH')).toBe(drawer)
  // For cash a chosen drawer is passed over in favour of the one at hand. The wallet has no row at
  // all, yet is accepted: a choice is dropped only when a row places it in other books.
  choose({ CASH: 'elsewhere', EWALLET: 'wallet' })
  expect(resolvePaymentCashAccountId(db, 'CASH')).toBe(drawer)
  expect(resolvePaymentCashAccountId(db, 'EWALLET')).toBe('wallet')
  // An account of type CASH is no drawer, so this choice holds for cash. The empty string counts
  // as no choice and falls back to the bank.
  choose({ CASH: 'box', EWALLET: '' })
  expect(resolvePaymentCashAccountId(db, 'CASH')).toBe('box')
  expect(resolvePaymentCashAccountId(db, 'EWALLET')).toBe(bank)
  addAccount('new bank', 'BANK')
  // An inactive bank account sorts behind an active one, but would still be used if it were the
  // only one.
  execute(db, 'UPDATE cash_accounts SET active = 0 WHERE id = ?', [bank])
  expect(resolvePaymentCashAccountId(db, 'EWALLET')).toBe('new bank')
  execute(db, "DELETE FROM cash_accounts WHERE type = 'BANK'")
  expect(() => resolvePaymentCashAccountId(db, 'QRIS_STATIC')).toThrow(
    'Akun kas untuk metode QRIS_STATIC belum diatur',
  )
  expect(() => resolvePaymentCashAccountId(db, 'STORE_CREDIT')).toThrow('Saldo pelanggan tidak masuk')
})

test('cash brought to the bank is not missed again when the drawer is counted', () => {
  execute(group.db, 'UPDATE cash_accounts SET opening_balance = 80_001 WHERE id = ?', [drawer])
  openShift(owner, 50_000)
  const transfer = (fromAccountId: string, toAccountId: string, amount: number) =>
    transferBetweenAccounts(owner, { fromAccountId, toAccountId, amount, note: ' ' })
  transfer(drawer, bank, 30_000)
  expect(loadOwnShift(owner)!.expectedCash).toBe(20_000)
  transfer(bank, drawer, 5_000)
  // More than the shift holds: this money came in on earlier days.
  transfer(drawer, bank, 25_001)
  // The shift itself held 50,000 - 30,000 + 5,000 = 25,000, one less than the last transfer took.
  // The drawer's books hold 80,001 - 30,000 + 5,000 - 25,001 = 30,000, just what is counted, so no
  // difference may be booked.
  expect(closeOwnShift(owner, 30_000).cash_diff).toBe(0)

  // The first two rows are the two sides of the first transfer. SQLite answers the comparison with
  // 1 when both ids are equal, and the blank note has been replaced by the names of the accounts.
  const rows = queryAll<Record<string, unknown>>(
    group.db,
    'SELECT account_id, direction, amount, note, ref_id = transfer_group_id AS grouped FROM account_transactions ORDER BY rowid LIMIT 2',
  )
  const pair = { amount: 30_000, note: 'Transfer Laci Kasir → Rekening Bank', grouped: 1 }
  expect(rows).toEqual([
    { ...pair, account_id: drawer, direction: 'OUT' },
    { ...pair, account_id: bank, direction: 'IN' },
  ])
})

test('a transfer that is refused leaves nothing', () => {
  // Returns a function, because toThrow has to make the call itself to catch the error.
  const transfer = (to: string, amount: number) => () =>
    transferBetweenAccounts(owner, { fromAccountId: drawer, toAccountId: to, amount, note: '' })
  // The amount is wrong here too, so this also fixes the order: the accounts are compared before
  // the amount is checked.
  expect(transfer(drawer, 0)).toThrow('Akun asal dan tujuan harus berbeda')
  expect(transfer(bank, 0)).toThrow('Nominal harus lebih dari 0')
  expect(transfer('gone', 1)).toThrow('Akun kas/bank tidak ditemukan')
  execute(group.db, 'UPDATE cash_accounts SET active = 0 WHERE id = ?', [bank])
  expect(transfer(bank, 1)).toThrow('Akun "Rekening Bank" nonaktif')
  expect(queryOne(group.db, 'SELECT 1 FROM account_transactions')).toBeUndefined()
})
