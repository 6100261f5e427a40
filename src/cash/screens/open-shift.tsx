/*
 * Lays out the figures of a running shift and the buttons that act on its cash. Nothing is
 * calculated from the database here: the summary and the booked sums arrive as props, and this
 * code adds only the part that lies outside the shift. Cash movements open their own dialog, while
 * closing is left to the caller through `onClose`.
 */
import AddIcon from 'icon:add'
import LockIcon from 'icon:lock'
import RemoveIcon from 'icon:remove'
import { Button, ButtonRow } from '../../page/buttons/button'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { RowBlock, RowGroup } from '../../page/rows/row-group'
import { LabelValueRow } from '../../page/rows/value-rows'
import { push } from '../../page/stack/stack'
import { type BookedCash, largestSum } from '../../shared/cash-count'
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
  /**
   * What this shift alone should hold. `booked` may cover more, such as all that lies in the box.
   */
  expectedCash: number
  booked: BookedCash
  /**
   * False for a collector, as `loadOwnShift` sets it. Hiding the button is not the only barrier:
   * `recordCashMovement` also calls `refuseCollectorOutflow` for an 'OUT'.
   */
  canTakeOut: boolean
  onClose: () => void
}

/** The shift that runs: its figures, and what an officer does with the drawer's cash. */
export function OpenShift({ shift, summary, expectedCash, booked, canTakeOut, onClose }: OpenShiftProps) {
  const inBox = largestSum(booked)
  // The part that this shift doesn't explain. With 500_000 in the box and 300_000 expected of the
  // shift, 200_000 gets a row of its own, so that the lines lead up to the total. At 0 the row is
  // left out; a negative part is shown too.
  const outside = inBox - expectedCash
  const move = (type: 'IN' | 'OUT') => push<void>(close => <CashMovementDialog type={type} close={close} />)
  return (
    <PageFrame
      title={`Shift ${shift.number}`}
      maxWidth={760}
      testId="shift-running"
      bottom={
        <>
          <ButtonRow>
            <Button icon={<AddIcon />} onClick={() => move('IN')} testId="shift-cash-in">
              Kas masuk
            </Button>
            {canTakeOut && (
              <Button icon={<RemoveIcon />} onClick={() => move('OUT')} testId="shift-cash-out">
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
        <RowBlock>
          <LabelValueRow label="Dibuka" value={formatShortDateTime(shift.opened_at)} />
        </RowBlock>
        <RowBlock>
          <DrawerLines summary={summary} />
          {outside !== 0 && <LabelValueRow label="Di luar shift ini" value={formatRupiah(outside)} />}
          <LabelValueRow
            label="Uang di laci seharusnya"
            value={formatRupiah(inBox)}
            emphasis
            testId="shift-expected"
          />
        </RowBlock>
        <RowBlock>
          <SalesLines summary={summary} />
        </RowBlock>
      </RowGroup>
    </PageFrame>
  )
}

/**
 * Money that leaves is held as a positive figure and negated for display: a `cashOut` of 20_000
 * shows as minus 20_000. The first four rows stand even at zero, the last two only when they have
 * an amount.
 */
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

/**
 * What was sold, by whichever method it was paid, so these rows need not add up to the drawer's
 * cash. Refunds are negated in the total and in each method's line alike, to keep the signs
 * consistent.
 */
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

/**
 * The method serves as the key, so a list may hold each method only once. Amounts show with the
 * sign they come with; the caller negates refunds.
 */
const MethodLines = ({ entries }: { entries: readonly { method: string; amount: number }[] }) =>
  entries.map(({ method, amount }) => (
    <LabelValueRow
      key={method}
      label={labelOf(paymentMethods, method)}
      value={formatRupiah(amount)}
      indented
    />
  ))
