import WarningIcon from '@mui/icons-material/WarningAmber'
import { styled } from '@mui/material/styles'
import { ListRow } from '../../page/rows/list-row'
import { push } from '../../page/stack'
import { formatDayMonthShort } from '../../shared/dates'
import { isOpenBillStatus } from '../../shared/labels/billing'
import { formatRupiah } from '../../shared/money'
import { formatPeriodLabel } from '../../shared/periods'
import type { KitInvoice } from '../kit-invoices'
import { BillDetailScreen } from './bill-detail-screen'
import { BillStatusChip } from './bill-status'

interface BillRowProps {
  bill: KitInvoice
  /** For lists that hold the bills of several months. */
  showPeriod?: boolean
  /** On the payer's own page, where the period says more. */
  hidePayer?: boolean
}

/** One bill in a list; a tap opens it. */
export function BillRow({ bill, showPeriod, hidePayer }: BillRowProps) {
  const { id, number, payer, status, warnings, subtotal, paid, rest } = bill
  const due = `jatuh tempo ${formatDayMonthShort(bill.dueOn)}`
  return (
    <ListRow
      title={hidePayer ? billPeriodLabel(bill) : payer}
      detail={[number, ...(showPeriod ? [billPeriodLabel(bill)] : []), due].join(' · ')}
      status={
        <>
          <BillStatusChip status={status} />
          {warnings.map(({ text }) => (
            <BillWarning key={text} text={text} />
          ))}
        </>
      }
      amount={formatRupiah(subtotal)}
      amountDetail={isOpenBillStatus(status) && paid > 0 ? `Sisa ${formatRupiah(rest)}` : undefined}
      onClick={() => push(() => <BillDetailScreen invoiceId={id} />)}
      testId={`bill-${number}`}
    />
  )
}

/** "Maret 2025", or what else the bill is for. */
export const billPeriodLabel = ({ period, periodLabel }: Pick<KitInvoice, 'period' | 'periodLabel'>) =>
  periodLabel ?? formatPeriodLabel(period)

/** What an officer should look at before the bill goes out. */
export function BillWarning({ text }: { text: string }) {
  return (
    <Warning>
      <WarningIcon fontSize="inherit" />
      {text}
    </Warning>
  )
}

const Warning = styled('span')(({ theme }) => ({
  ...theme.typography.body2,
  display: 'flex',
  alignItems: 'center',
  gap: 6,
  width: '100%',
  color: theme.vars!.palette.error.main,
}))
