/*
 * Exports the cash book of a range of days as a one-sheet spreadsheet. Fund balances from before
 * the range come first, then the entries, with amounts turned into signed changes per fund and
 * split over an in and an out column. The permission is checked before anything is read, and the
 * export is logged before the file is built.
 */
import { insertAuditLog } from '../../../core/audit-log'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { buildSingleSheetXlsx, type XlsxCell } from '../../../documents/xlsx-writer'
import { addDaysToKey } from '../../../shared/dates'
import { computeVivovBalances } from '../../ledger/balances'
import { listReportEntries } from '../../ledger/cash-book'
import type { CashBookEntry, MoneyEntry } from '../../ledger/cash-book-entries'
import { listActiveFunds, TITIPAN } from '../../ledger/funds'

/**
 * The cells of the rows below follow this order.
 */
const titles = ['tanggal', 'keterangan', 'masuk', 'keluar', 'pos_dana']

/** The cash book of these days, fund by fund, in the columns in which an old cash book is imported. */
export function buildCashBookXlsx(
  context: ServiceContext,
  first: string,
  last: string,
): Uint8Array<ArrayBuffer> {
  const { db, user } = context
  requirePermission(context, 'settings.manage')
  const names = new Map(listActiveFunds(db).map(({ id, name }) => [id, name])).set(TITIPAN, 'Titipan warga')
  // A fund that isn't among the active ones gets an empty name.
  const nameOf = (fundId: string) => names.get(fundId) ?? ''
  // The balance at the end of the day before: a book from 2024-01-01 opens with that of
  // 2023-12-31. These rows bear no date.
  const opening = computeVivovBalances(db, addDaysToKey(first, -1))
    .funds.filter(({ balance }) => balance !== 0)
    .map(({ name, balance }) => ['', `Saldo awal ${name}`, balance, '', name])
  // The sign picks the column, and the amount is written without it: -5000 becomes 5000 under
  // `keluar`.
  const entries = listReportEntries(db, { first, last }).flatMap(entry =>
    fundChanges(entry, nameOf).map(({ text, amount, fundId }): XlsxCell[] => [
      entry.date.split('-').reverse().join('/'),
      text,
      amount > 0 ? amount : '',
      amount < 0 ? -amount : '',
      nameOf(fundId),
    ]),
  )
  insertAuditLog(db, user.id, 'VIVOV_CASH_EXPORT', 'vivov_cash_links', {
    after: { from: first, to: last, rows: opening.length + entries.length },
  })
  return buildSingleSheetXlsx('Buku kas', [titles, ...opening, ...entries])
}

/** What one fund gained, or lost (below 0). */
type FundChange = { text: string; amount: number; fundId: string }

function fundChanges(entry: CashBookEntry, nameOf: (fundId: string) => string): FundChange[] {
  const { amount } = entry
  switch (entry.kind) {
    case 'IN':
    case 'OUT':
      return moneyChanges(entry)
    case 'MOVE':
      // The two rows cancel each other out, so a move leaves the total of the funds as it was.
      return [
        { text: `Pindah ke ${nameOf(entry.toId)}: ${entry.reason}`, amount: -amount, fundId: entry.fromId },
        { text: `Pindah dari ${nameOf(entry.fromId)}: ${entry.reason}`, amount, fundId: entry.toId },
      ]
    case 'DIFF':
      return [{ text: `Selisih kas: ${entry.reason}`, amount, fundId: entry.diffFundId }]
    case 'TRANSFER':
      // Money that goes from one cash account to another changes no fund, so it yields no row.
      return []
  }
}

function moneyChanges({ kind, title, subtitle, amount, shares }: MoneyEntry): FundChange[] {
  const text = subtitle && subtitle !== title ? `${title} · ${subtitle}` : title
  // What the shares don't cover belongs to TITIPAN: of 100 with shares of 60 and 30, 10 is left.
  // When they cover it all, the rest is 0 and is filtered out below.
  const deposit = { fundId: TITIPAN, amount: shares.reduce((rest, share) => rest - share.amount, amount) }
  return [...shares, deposit]
    .filter(share => share.amount !== 0)
    .map(share => ({ text, fundId: share.fundId, amount: kind === 'IN' ? share.amount : -share.amount }))
}
