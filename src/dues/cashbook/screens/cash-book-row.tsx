import BankIcon from 'icon:account_balance'
import DifferenceIcon from 'icon:balance'
import OutIcon from 'icon:call_made'
import InIcon from 'icon:call_received'
import ReceiptIcon from 'icon:receipt_long'
import MoveIcon from 'icon:swap_horiz'
import { ListRow } from '../../../page/rows/list-row'
import { push } from '../../../page/stack/stack'
import { formatDayMonthShort } from '../../../shared/dates'
import { billPaymentMethods } from '../../../shared/labels/billing'
import { formatRupiah } from '../../../shared/money'
import type { CashBookEntry } from '../../ledger/cash-book-entries'
import { ExpenseDetailScreen } from './expense-detail-screen'

interface CashBookRowProps {
  entry: CashBookEntry
  /** Of funds and accounts, by id. */
  names: Readonly<Record<string, string>>
}

/** What happened to the group's money, in a line. An expense opens. */
export function CashBookRow({ entry, names }: CashBookRowProps) {
  const { detail, ...row } = describe(entry, names)
  const expenseId = 'sourceRef' in entry && /^expense:(.+)/.exec(entry.sourceRef ?? '')?.[1]
  return (
    <ListRow
      {...row}
      detail={[formatDayMonthShort(entry.date, false), detail].filter(Boolean).join(' · ')}
      wholeDetail={!expenseId} // nothing opens that would tell the rest
      onClick={expenseId ? () => push(() => <ExpenseDetailScreen expenseId={expenseId} />) : undefined}
      testId={`book-${entry.id}`}
    />
  )
}

function describe(entry: CashBookEntry, names: CashBookRowProps['names']) {
  const amount = formatRupiah(entry.amount)
  switch (entry.kind) {
    case 'IN':
      return {
        icon: <InIcon />,
        iconTone: 'success',
        title: entry.title,
        detail: withMethodLabel(subtitleOf(entry)),
        amount: `+${amount}`,
        amountTone: 'success',
      } as const
    case 'OUT':
      return {
        icon: entry.hasReceipt ? <ReceiptIcon /> : <OutIcon />,
        title: entry.title,
        detail: [subtitleOf(entry), !entry.hasReceipt && 'tanpa foto nota'].filter(Boolean).join(' · '),
        amount: `-${amount}`,
        amountTone: 'error',
      } as const
    case 'MOVE': {
      // The residents' deposits are no fund and have no name of their own.
      const [from, to] = [entry.fromId, entry.toId].map(id => names[id] ?? 'Titipan warga')
      return {
        icon: <MoveIcon />,
        title: 'Pindah pos dana',
        detail: `${from} ke ${to}: ${entry.reason}`,
        amount,
      }
    }
    case 'TRANSFER':
      return {
        icon: <BankIcon />,
        title: 'Pindah akun kas',
        detail: `${names[entry.fromId] ?? ''} ke ${names[entry.toId] ?? ''}`,
        amount,
      }
    case 'DIFF':
      return { icon: <DifferenceIcon />, title: 'Selisih kas', detail: entry.reason, amount }
  }
}

/** An old cash book has one text for both lines. */
const subtitleOf = ({ title, subtitle }: { title: string; subtitle: string }): string =>
  subtitle === title ? '' : subtitle

/** A sale's money is noted with the code of its method: "INV-20240305-0001 (QRIS_STATIC)". */
const withMethodLabel = (note: string) =>
  note.replace(/\((\w+)\)$/, (whole, code) => {
    const method = billPaymentMethods.find(({ saleMethod }) => saleMethod === code)
    return method ? `(${method.label})` : whole
  })
