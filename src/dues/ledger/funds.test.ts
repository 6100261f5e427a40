/*
 * Changes rows of a test group directly between calls, to see which fund or account each query
 * still answers with.
 */
import { expect, test } from 'vitest'
import { execute, insertRow } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { aGroup } from '../../testing/group'
import { fallbackFundId, fundIdFor, listActiveFunds, listBookCashAccounts, TITIPAN } from './funds'

// The general kind is compared before the sort number, so UMUM stays first even at sort 9. Once it
// is inactive the next fund by sort takes over, and with no active fund TITIPAN stands in for an
// id.
test('money without a purpose goes to the general fund, or to the first there is', async () => {
  const { db } = await aGroup()
  const fundId = (code: string) => fundIdFor(requireStoreLocationId(db), code)
  execute(db, 'UPDATE vivov_funds SET sort = 9 WHERE id = ?', [fundId('UMUM')])
  expect(fallbackFundId(db)).toBe(fundId('UMUM'))
  execute(db, 'UPDATE vivov_funds SET active = 0 WHERE id = ?', [fundId('UMUM')])
  expect(fallbackFundId(db)).toBe(fundId('SOSIAL'))
  expect(listActiveFunds(db).map(({ name }) => name)).toEqual(['Dana sosial & duka', 'Dana keamanan'])
  execute(db, 'UPDATE vivov_funds SET active = 0')
  expect(fallbackFundId(db)).toBe(TITIPAN)
})

test('an account out of use stays in the book while it holds history', async () => {
  const { db } = await aGroup()
  const add = (id: string, type: string, active: boolean) => {
    insertRow(db, 'cash_accounts', { id, name: id, type, active, created_at: 'x', updated_at: 'x' })
    const entry = { at: '', direction: 'IN', category: 'LAIN', created_at: '' }
    if (id !== 'baru') insertRow(db, 'account_transactions', { id, account_id: id, ...entry })
  }
  // Both are out of use, but only "lama" gets a transaction, so "baru" drops out. "kurir" is
  // active and has one too, yet its type excludes it.
  add('lama', 'CASH', false)
  add('baru', 'BANK', false)
  add('kurir', 'COURIER', true)
  expect(listBookCashAccounts(db).map(({ name }) => name)).toEqual(['Laci Kasir', 'lama', 'Rekening Bank'])
})
