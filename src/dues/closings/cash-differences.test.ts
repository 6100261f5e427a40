import { beforeEach, expect, test } from 'vitest'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { recordCashMovement } from '../../cash/shift-cash'
import { closeOwnShift } from '../../cash/shift-close'
import { openShift } from '../../cash/shifts'
import { execute, queryOne } from '../../core/database'
import { countedDifferences } from '../../shared/cash-count'
import { aTable } from '../../testing/files'
import { moveClock } from '../../testing/group'
import { handOverCash } from '../cashbook/collectors/collector-cash'
import { transferBetweenCashAccounts } from '../cashbook/funds-and-accounts'
import { importOldCashBook } from '../cashbook/old-book/import-old-book'
import { saveOpeningBalances } from '../cashbook/opening-balances'
import { loadClosingPage } from './answers/closing-page'
import {
  checkClosingReport,
  publishClosing,
  recordClosingActualCash,
  requestClosingFix,
  sendClosingForReview,
} from './closing-steps'
import { APRIL, aGroupAfterApril, skipping } from './testing'

/** April ended with 650,000 in the box, and it is 2 May. */
let g: Awaited<ReturnType<typeof aGroupAfterApril>>
beforeEach(async () => {
  g = await aGroupAfterApril()
})

const countOf = (amount: number, account = g.cash) => ({ actual: { [account]: amount }, reason: 'receh' })

const save = (amount: number) => recordClosingActualCash(g.treasurer, APRIL, countOf(amount))

function on(day: string, act: () => unknown): void {
  moveClock(day)
  act()
}

function collect(amount: number): void {
  const joko = g.as('PETUGAS', 'Joko')
  openDuesAutoShift(joko)
  recordCashMovement(joko, { type: 'IN', amount, reason: 'iuran' })
}

/** His shift of the first day closes by itself. */
function ownerTakesTwice(): void {
  const take = (amount: number) => [
    openDuesAutoShift(g.context),
    recordCashMovement(g.context, { type: 'IN', amount, reason: 'iuran' }),
  ]
  on('2024-05-02', () => take(80_000))
  on('2024-05-03', () => take(50_000))
}

/** The screen shows it before anything is saved. */
function announced(account = g.cash): number {
  const { accountsToCount, count } = loadClosingPage(g.treasurer, APRIL).shown!
  return countedDifferences(accountsToCount, count.actual).find(({ id }) => id === account)?.diff ?? 0
}

const booked = () =>
  queryOne<{ diff: number }>(
    g.db,
    `SELECT total(iif(direction = 'IN', amount, -amount)) AS diff FROM account_transactions
     WHERE ref_type = 'vivov_close_diff'`,
  )!.diff

test.each<[string, number, number, () => unknown]>([
  ['nothing', 650_000, 0, () => {}],
  ['nothing', 645_000, -5000, () => {}],
  ['120.000 of May', 770_000, 0, () => g.earn(120_000)],
  ['120.000 of May', 765_000, -5000, () => g.earn(120_000)],
  ['120.000 of May', 650_000, 0, () => g.earn(120_000)],
  ['120.000 of May', 645_000, -5000, () => g.earn(120_000)],
  ['50.000 of April that a collector carries', 650_000, 0, () => on('2024-04-20', () => collect(50_000))],
  [
    '50.000 of April that a collector carried until today, and 90.000 of May',
    650_000,
    0,
    () => [
      on('2024-04-20', () => collect(50_000)),
      on('2024-05-02', () => collect(90_000)),
      handOverCash(g.as('PETUGAS', 'Joko'), 140_000),
    ],
  ],
  [
    '50.000 that a collector has handed over',
    700_000,
    0,
    () => [collect(50_000), handOverCash(g.as('PETUGAS', 'Joko'), 50_000)],
  ],
  [
    '120.000 of May, and 75.000 in the pocket of the owner',
    770_000,
    0,
    () => [
      g.earn(120_000),
      openDuesAutoShift(g.context),
      recordCashMovement(g.context, { type: 'IN', amount: 75_000, reason: 'iuran' }),
    ],
  ],
  ['200.000 that the owner took out of it as change', 450_000, 0, () => openShift(g.context, 200_000)],
  [
    '80.000 and 50.000 that the owner took on two days and keeps, and 10.000 of May',
    658_000,
    -2000,
    () => [ownerTakesTwice(), g.earn(10_000)],
  ],
])('the box is counted after %s: %i books %i', (_, counted, difference, since) => {
  since()
  moveClock('2024-05-06')
  publishClosing(g.treasurer, APRIL, { count: countOf(counted), ...skipping })
  expect(booked()).toBe(difference)
})

const expense = () => g.spend(20_000)
const twoExpensesAmongOthers = () => [g.earn(40_000), expense(), g.earn(7000), g.spend(5000), g.spend(9000)]
const lateIncome = (day = '2024-04-28') => [moveClock(day), g.earn(30_000), moveClock('2024-05-06')]

test.each<[string, number, number, number, () => unknown]>([
  ['120.000 came in', 645_000, -5000, -5000, () => g.earn(120_000)],
  ['30.000 of April arrived from another phone', 680_000, 30_000, 0, () => [lateIncome(), g.earn(40_000)]],
  ['the same of 1 May', 680_000, 30_000, 0, () => [lateIncome('2024-05-01'), g.earn(40_000)]],
  ['a forgotten expense was entered', 630_000, -20_000, 0, expense],
  ['two were entered beside other money', 625_000, -25_000, 0, twoExpensesAmongOthers],
  ['an expense brings the books near the count', 550_000, -100_000, -100_000, () => g.spend(90_000)],
])('a saved count keeps its difference: then %s', (_, counted, found, left, since) => {
  save(counted)
  expect(announced()).toBe(found)
  moveClock('2024-05-06')
  since()
  expect(announced()).toBe(left)
  // As the screen does, which hands over what stands in its fields.
  publishClosing(g.treasurer, APRIL, { count: countOf(counted), ...skipping })
  expect(booked()).toBe(left)
})

test('a count that held money of May is explained by what arrives of April, and stays so', () => {
  g.earn(120_000)
  save(800_000)
  expect(announced()).toBe(30_000)
  lateIncome()
  g.earn(40_000)
  expect(announced()).toBe(0)
  sendClosingForReview(g.treasurer, APRIL, countOf(800_000))
  requestClosingFix(g.chair, APRIL, 'Catatan kurang')
  g.earn(50_000)
  expect(announced()).toBe(0)
})

test('a saved count goes by the beginning of the books that holds now', () => {
  const open = (amount: number) =>
    saveOpeningBalances(g.context, { [g.cash]: amount, [g.bank]: 0 }, { [g.general]: amount })
  save(650_000)
  open(400_000)
  expect(announced()).toBe(100_000)

  open(0)
  const oldBook = aTable('tanggal;keterangan;masuk;keluar', ';Saldo awal;100000;', '1/1/2024;Iuran;50000;')
  importOldCashBook(g.context, oldBook, g.cash, { remainder: 150_000 })
  save(300_000)
  // Another phone had begun the books before.
  execute(g.db, "DELETE FROM account_transactions WHERE ref_type = 'vivov_import'")
  expect(announced()).toBe(50_000)
})

test('what a collector took in April and still carries is not missing in a count that was right', () => {
  save(650_000)
  on('2024-04-29', () => collect(50_000))
  on('2024-05-06', () => g.earn(120_000))
  expect(announced()).toBe(0)
})

test('the chair checks what was counted, whatever comes in meanwhile', () => {
  sendClosingForReview(g.treasurer, APRIL, countOf(645_000))
  g.earn(120_000)
  checkClosingReport(g.chair, APRIL)
  g.earn(30_000)
  publishClosing(g.treasurer, APRIL)
  expect(booked()).toBe(-5000)
})

test('what was missing when April was counted is missing once, though she closes her shift before it is published', () => {
  closeOwnShift(g.treasurer, 650_000)
  openShift(g.treasurer, 650_000)
  sendClosingForReview(g.treasurer, APRIL, countOf(645_000))
  g.earn(120_000)
  expect(closeOwnShift(g.treasurer, 764_000).cash_diff).toBe(-1000)
  checkClosingReport(g.chair, APRIL)
  publishClosing(g.treasurer, APRIL)
  expect(booked()).toBe(-5000)
  // Once it is out, the books know of it: what is missing now is missing anew.
  openShift(g.treasurer, 764_000)
  expect(closeOwnShift(g.treasurer, 759_000).cash_diff).toBe(-5000)
})

test('a count whose month was never closed explains nothing once a later month is out', () => {
  closeOwnShift(g.treasurer, 650_000)
  save(645_000)
  moveClock('2024-06-02')
  publishClosing(g.treasurer, '2024-05', { count: countOf(645_000), ...skipping })
  openShift(g.treasurer, 645_000)
  expect(closeOwnShift(g.treasurer, 640_000).cash_diff).toBe(-5000)
})

test('the bank shows what lies there today', () => {
  transferBetweenCashAccounts(g.treasurer, {
    fromAccountId: g.cash,
    toAccountId: g.bank,
    amount: 70_000,
    note: '',
  })
  publishClosing(g.treasurer, APRIL, { count: countOf(1_070_000, g.bank), ...skipping })
  expect(booked()).toBe(0)
})

test.each([
  ['said nothing of its difference', '$', countOf, 645_000, -5000],
  ['changed the amount alone', '$.actual', (amount: number) => countOf(amount).actual, 650_000, 0],
])('a count that an older version saved goes on: it %s', (_, path, written, amount, left) => {
  save(645_000)
  const json = JSON.stringify(written(amount))
  execute(g.db, 'UPDATE vivov_closings SET actual_json = json_set(actual_json, ?, json(?))', [path, json])
  expect(announced()).toBe(left)
})
