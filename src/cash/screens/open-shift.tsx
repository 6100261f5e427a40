import AddIcon from '@mui/icons-material/Add'
import LockIcon from '@mui/icons-material/LockOutlined'
import RemoveIcon from '@mui/icons-material/Remove'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import type { ReactNode } from 'react'
import { ButtonRow } from '../../page/buttons/button'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { RowGroup } from '../../page/rows/row-group'
import { LabelValueRow } from '../../page/rows/value-rows'
import { push } from '../../page/stack/stack'
import { formatShortDateTime } from '../../shared/dates'
import { labelOf } from '../../shared/labels/label-of'
import { paymentMethods } from '../../shared/labels/payments'
import { formatRupiah } from '../../shared/money'
import type { ShiftSummary } from '../shift-summary'
import type { Shift } from '../shifts'
import { CashMovementDialog } from './cash-movement-dialog'

interface OpenShiftProps {
  shift: Shift
  summary: ShiftSummary
  expectedCash: number
  canTakeOut: boolean
  onClose: () => void
}

/** The shift that runs: its figures, and what an officer does with the drawer's cash. */
export function OpenShift({ shift, summary, expectedCash, canTakeOut, onClose }: OpenShiftProps) {
  const move = (type: 'IN' | 'OUT') => push<void>(close => <CashMovementDialog type={type} close={close} />)
  return (
    <PageFrame
      title={`Shift ${shift.number}`}
      maxWidth={760}
      testId="shift-running"
      bottom={
        <>
          <ButtonRow>
            <Button
              variant="outlined"
              startIcon={<AddIcon />}
              onClick={() => move('IN')}
              data-testid="shift-cash-in"
            >
              Kas masuk
            </Button>
            {canTakeOut && (
              <Button
                variant="outlined"
                startIcon={<RemoveIcon />}
                onClick={() => move('OUT')}
                data-testid="shift-cash-out"
              >
                Kas keluar
              </Button>
            )}
          </ButtonRow>
          <MainAction icon={<LockIcon />} onClick={onClose} testId="shift-close">
            Tutup shift
          </MainAction>
        </>
      }
    >
      <RowGroup>
        <Lines>
          <LabelValueRow label="Dibuka" value={formatShortDateTime(shift.opened_at)} />
        </Lines>
        <Lines>
          <DrawerLines summary={summary} />
          <LabelValueRow
            label="Uang di laci seharusnya"
            value={formatRupiah(expectedCash)}
            emphasis
            testId="shift-expected"
          />
        </Lines>
        <Lines>
          <SalesLines summary={summary} />
        </Lines>
      </RowGroup>
    </PageFrame>
  )
}

function DrawerLines({ summary }: { summary: ShiftSummary }) {
  const { openingCash, cashSales, cashIn, cashOut, receivableCash, cashRefunds } = summary
  return (
    <>
      <LabelValueRow label="Modal awal" value={formatRupiah(openingCash)} />
      <LabelValueRow label="Penjualan tunai" value={formatRupiah(cashSales)} />
      <LabelValueRow label="Kas masuk (termasuk DP tunai)" value={formatRupiah(cashIn)} />
      <LabelValueRow label="Kas keluar" value={formatRupiah(-cashOut)} />
      {receivableCash !== 0 && (
        <LabelValueRow label="Pelunasan piutang" value={formatRupiah(receivableCash)} />
      )}
      {cashRefunds !== 0 && <LabelValueRow label="Retur dibayar tunai" value={formatRupiah(-cashRefunds)} />}
    </>
  )
}

function SalesLines({ summary }: { summary: ShiftSummary }) {
  const { dueTotal, voidedCount, refundCount } = summary
  return (
    <>
      <LabelValueRow
        label={`Transaksi (${summary.completedCount})`}
        value={formatRupiah(summary.completedTotal)}
      />
      <MethodLines entries={summary.paymentsByMethod} />
      {dueTotal > 0 && <LabelValueRow label="Belum dibayar (piutang)" value={formatRupiah(dueTotal)} />}
      {voidedCount > 0 && (
        <LabelValueRow label={`Dibatalkan (${voidedCount})`} value={formatRupiah(summary.voidedTotal)} />
      )}
      {refundCount > 0 && (
        <>
          <LabelValueRow label={`Retur (${refundCount})`} value={formatRupiah(-summary.refundTotal)} />
          <MethodLines
            entries={summary.refundsByMethod.map(({ method, total }) => ({ method, amount: -total }))}
          />
        </>
      )}
    </>
  )
}

const MethodLines = ({ entries }: { entries: readonly { method: string; amount: number }[] }) => (
  <Box sx={{ pl: 2 }}>
    {entries.map(({ method, amount }) => (
      <LabelValueRow key={method} label={labelOf(paymentMethods, method)} value={formatRupiah(amount)} />
    ))}
  </Box>
)

const Lines = ({ children }: { children: ReactNode }) => <Box sx={{ py: 1 }}>{children}</Box>
