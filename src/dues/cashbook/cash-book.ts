import { type AppDatabase, queryAll } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import type { Row } from '../../core/schema/rows'
import type { BalanceSums } from '../closings/balance-sums'
import { type CashBookEntry, compareCashBookEntries, type MoveEntry } from './cash-book-entries'
import {
  type AccountMovement,
  entriesOfMovement,
  type MovementFacts,
  moneyEntry,
  readMovementFacts,
} from './cash-book-movements'
import { append, isMoneyIn, isMoneyOut, readFundLinks } from './fund-links'
import { listBookCashAccounts, TITIPAN } from './funds'

/*
 * The cash book is the one ledger of the group's money. It isn't stored: it follows from what moved on the cash
 * accounts, from the shares that say which funds the money belongs to, and from the moves between funds.
 */

export interface CashBook {
  /** What lay on the accounts, and belonged to the funds, before the first entry. */
  openingByAccount: BalanceSums
  openingByFund: BalanceSums
  /** By day, then by id. */
  entries: CashBookEntry[]
}

export function buildVivovCashBook(db: AppDatabase): CashBook {
  const links = readFundLinks(db)
  const facts = readMovementFacts(db, links)
  const accounts = listBookCashAccounts(db).map(({ id }) => id)
  const entries: CashBookEntry[] = []
  const transfers = new Map<string, AccountMovement[]>()
  const paidSales = new Set<string>()
  for (const movement of accounts.flatMap(id => readMovements(db, id))) {
    if (movement.transferId) append(transfers, movement.transferId, movement)
    else entries.push(...entriesOfMovement(facts, movement))
    if (movement.refType === 'sale' && movement.direction === 'IN') paidSales.add(movement.refId!)
  }
  for (const [id, sides] of transfers) entries.push(...transferEntries(facts, id, sides))
  for (const saleId of links.ofSale.keys())
    if (!paidSales.has(saleId)) entries.push(...depositUseEntries(facts, saleId))
  entries.push(...readFundMoves(db, facts))
  return {
    openingByAccount: readOpeningByAccount(db, accounts),
    openingByFund: links.openingByFund,
    entries: entries.sort(compareCashBookEntries),
  }
}

const readOpeningByAccount = (db: AppDatabase, accounts: readonly string[]): BalanceSums =>
  new Map(
    queryAll<{ id: string; opening_balance: number }>(
      db,
      'SELECT id, opening_balance FROM cash_accounts WHERE opening_balance <> 0',
    )
      .filter(({ id }) => accounts.includes(id))
      .map(({ id, opening_balance }) => [id, opening_balance]),
  )

const readMovements = (
  db: AppDatabase,
  accountId: string,
): (AccountMovement & { transferId: string | null })[] =>
  queryAll<Omit<AccountMovement, 'accountId'> & { transferId: string | null }>(
    db,
    `SELECT id, at, direction, amount, note, ref_type AS refType, ref_id AS refId,
       CASE category WHEN 'TRANSFER' THEN transfer_group_id END AS transferId
     FROM account_transactions WHERE account_id = ? ORDER BY at, id`,
    [accountId],
  ).map(movement => ({ ...movement, accountId }))

/** One entry for both sides. Where the book has only one, the money came from outside or left it. */
function transferEntries(
  facts: MovementFacts,
  id: string,
  sides: readonly AccountMovement[],
): CashBookEntry[] {
  const from = sides.find(({ direction }) => direction === 'OUT')
  const to = sides.find(({ direction }) => direction === 'IN')
  if (!from || !to) return sides.map(side => moneyEntry(facts, side))
  return [
    {
      kind: 'TRANSFER',
      id: `tr:${id}`,
      date: facts.dayOf(from.at),
      amount: from.amount,
      fromId: from.accountId,
      toId: to.accountId,
    },
  ]
}

/** A sale without money on any account was paid from the resident's deposit: it becomes the funds'. */
function depositUseEntries({ links, titleOf, dayOf }: MovementFacts, saleId: string): MoveEntry[] {
  const shares = links.ofSale.get(saleId)!
  const uses = shares.filter(isMoneyIn).map(
    ({ at, amount, fundId, feeCode }, index): MoveEntry => ({
      kind: 'MOVE',
      id: `saldo:${saleId}:${index}`,
      date: dayOf(at),
      amount,
      fromId: TITIPAN,
      toId: fundId,
      reason: `Saldo titipan dipakai untuk ${titleOf(feeCode).toLowerCase()}`,
    }),
  )
  const returns = shares.filter(isMoneyOut).map(
    ({ at, amount, fundId }, index): MoveEntry => ({
      kind: 'MOVE',
      id: `saldo:${saleId}:b${index}`,
      date: dayOf(at),
      amount: -amount,
      fromId: fundId,
      toId: TITIPAN,
      reason: 'Batal pakai saldo titipan',
    }),
  )
  return [...uses, ...returns]
}

const readFundMoves = (db: AppDatabase, { dayOf }: MovementFacts): MoveEntry[] =>
  queryAll<Row<'vivov_fund_moves'>>(
    db,
    `SELECT * FROM vivov_fund_moves WHERE deleted_at IS NULL
       AND EXISTS (SELECT 1 FROM vivov_funds WHERE id IN (from_fund_id, to_fund_id) AND location_id = ?)
     ORDER BY at`,
    [requireStoreLocationId(db)],
  ).map(move => ({
    kind: 'MOVE',
    id: `move:${move.id}`,
    date: dayOf(move.at),
    amount: move.amount_idr,
    fromId: move.from_fund_id,
    toId: move.to_fund_id,
    reason: move.reason,
  }))
