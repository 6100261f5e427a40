import { Text } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { push } from '../../../page/stack/stack'
import { formatDayMonthShort } from '../../../shared/dates'
import { isOpenBillStatus } from '../../../shared/labels/billing'
import { formatRupiah } from '../../../shared/money'
import { formatPeriodLabel } from '../../../shared/periods'
import type { HouseDebt } from '../house-debts'
import type { KitInvoice } from '../kit-invoices'
import { BillDetailScreen } from './bill-detail-screen'
import { BillStatusChip } from './bill-status'

export const BILL_ROW_HEIGHT = 93

interface BillRowProps {
  bill: KitInvoice
  /** For lists that hold the bills of several months. */
  showPeriod?: boolean
  /** On the payer's own page, where the period says more. */
  hidePayer?: boolean
  /** For an officer who sees what is owed, but not the bill itself. */
  cannotOpen?: boolean
}

/** One bill in a list; a tap opens it. */
export function BillRow({ bill, showPeriod, hidePayer, cannotOpen }: BillRowProps) {
  const { id, number, payer, status, warnings, subtotal, paid, rest } = bill
  const due = `jatuh tempo ${formatDayMonthShort(bill.dueOn)}`
  return (
    <ListRow
      title={hidePayer ? billPeriodLabel(bill) : payer}
      amount={formatRupiah(subtotal)}
      detail={[
        number,
        ...(showPeriod ? [billPeriodLabel(bill)] : []),
        due,
        ...(hidePayer ? ofFormer(bill) : []),
      ].join(' · ')}
      wholeDetail
      onClick={cannotOpen ? undefined : () => push(() => <BillDetailScreen invoiceId={id} />)}
      testId={`bill-${number}`}
    >
      <BillStatusChip status={status} />
      {isOpenBillStatus(status) && paid > 0 && <span>Sisa {formatRupiah(rest)}</span>}
      {warnings.map(({ text }) => (
        <Text key={text} size="small" tone="error">
          {text}
        </Text>
      ))}
    </ListRow>
  )
}

/** Says whose it is, beside the name of who lives in the house now. */
export const ofFormer = ({ former }: Pick<KitInvoice, 'former'>) => (former ? [`atas nama ${former}`] : [])

/** Stands beside the sum that a house is asked for. */
export const besideFormers = ({ apart }: Pick<HouseDebt, 'apart'>) =>
  apart.map(({ former, rest }) => `di luar tagihan ${former} ${formatRupiah(rest)}`)

/** "Maret 2025", or what else the bill is for. */
export const billPeriodLabel = ({ period, periodLabel }: Pick<KitInvoice, 'period' | 'periodLabel'>) =>
  periodLabel ?? formatPeriodLabel(period)
