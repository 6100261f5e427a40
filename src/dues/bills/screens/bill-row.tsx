import WarningIcon from '@mui/icons-material/WarningAmber'
import CardActionArea from '@mui/material/CardActionArea'
import { styled } from '@mui/material/styles'
import { push } from '../../../page/stack/stack'
import { tabularFigures } from '../../../page/theme'
import { formatDayMonthShort } from '../../../shared/dates'
import { isOpenBillStatus } from '../../../shared/labels/billing'
import { formatRupiah } from '../../../shared/money'
import { formatPeriodLabel } from '../../../shared/periods'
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
    <Row onClick={() => push(() => <BillDetailScreen invoiceId={id} />)} data-testid={`bill-${number}`}>
      <span>{hidePayer ? billPeriodLabel(bill) : payer}</span>
      <Amount>{formatRupiah(subtotal)}</Amount>
      <Detail>{[number, ...(showPeriod ? [billPeriodLabel(bill)] : []), due].join(' · ')}</Detail>
      <State>
        <BillStatusChip status={status} />
        {isOpenBillStatus(status) && paid > 0 && <span>Sisa {formatRupiah(rest)}</span>}
      </State>
      {warnings.map(({ text }) => (
        <Warning key={text}>
          <WarningIcon fontSize="inherit" />
          {text}
        </Warning>
      ))}
    </Row>
  )
}

/** "Maret 2025", or what else the bill is for. */
export const billPeriodLabel = ({ period, periodLabel }: Pick<KitInvoice, 'period' | 'periodLabel'>) =>
  periodLabel ?? formatPeriodLabel(period)

/** The amounts stand at the right; what is wider than a column takes the whole line. */
const Row = styled(CardActionArea)(({ theme }) => ({
  ...theme.typography.body1,
  display: 'grid',
  gridTemplateColumns: '1fr auto',
  alignItems: 'baseline',
  justifyItems: 'start',
  columnGap: 12,
  padding: '12px var(--row-inset, 0px)',
  overflowWrap: 'anywhere',
}))

const Amount = styled('span')(({ theme }) => ({ ...theme.typography.subtitle1, ...tabularFigures }))

const Detail = styled('span')(({ theme }) => ({
  ...theme.typography.body2,
  gridColumn: '1 / -1',
  marginBottom: 6,
  color: theme.vars!.palette.text.secondary,
}))

const State = styled('span')(({ theme }) => ({
  ...theme.typography.body2,
  ...tabularFigures,
  gridColumn: '1 / -1',
  justifySelf: 'stretch',
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  justifyContent: 'space-between',
  columnGap: 12,
}))

const Warning = styled('span')(({ theme }) => ({
  ...theme.typography.body2,
  gridColumn: '1 / -1',
  display: 'flex',
  alignItems: 'center',
  gap: 6,
  marginTop: 4,
  color: theme.vars!.palette.error.main,
}))
