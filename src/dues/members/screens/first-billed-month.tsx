import type { ComponentProps } from 'react'
import { MonthChips } from '../../../page/fields/dates/month-chips'
import { Text } from '../../../page/layout/text'
import { SectionHeader } from '../../../page/rows/section-header'
import { type FeeCycle, nextTurn } from '../../../shared/fee-cycles'
import { formatPeriodLabel } from '../../../shared/periods'

interface FirstBilledMonthProps extends Omit<ComponentProps<typeof MonthChips>, 'label' | 'count' | 'first'> {
  /** Nothing where nobody is billed. */
  first?: string
  fees: readonly BilledFee[]
}

/** With which month the bills of new members begin: the earliest that has fees, or one of the three after it. */
export const FirstBilledMonth = ({ first, fees, ...chips }: FirstBilledMonthProps) =>
  first && (
    <>
      <SectionHeader title="Mulai ditagih" />
      <MonthChips {...chips} first={first} label="Mulai ditagih" count={4} />
      <LaterFees fees={fees} begins={chips.value} />
    </>
  )

interface BilledFee {
  label: string
  cycle: FeeCycle
}

interface LaterFeesProps {
  fees: readonly BilledFee[]
  /** The month with which bills begin. */
  begins: string
  centered?: boolean
}

/** The fees that the first bills don't ask for: that of January may be a year away. */
export const LaterFees = ({ fees, begins, centered }: LaterFeesProps) =>
  fees
    .map(({ label, cycle }) => ({ label, first: nextTurn(cycle, begins) }))
    .filter(({ first }) => first !== begins)
    .map(({ label, first }) => (
      <Text key={label} centered={centered}>
        {label} ditagih <strong>{formatPeriodLabel(first)}</strong>
      </Text>
    ))
