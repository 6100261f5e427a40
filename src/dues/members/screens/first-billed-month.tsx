import type { ComponentProps } from 'react'
import { MonthChips } from '../../../page/fields/dates/month-chips'
import { SectionHeader } from '../../../page/rows/section-header'

interface FirstBilledMonthProps extends Omit<ComponentProps<typeof MonthChips>, 'label' | 'count' | 'first'> {
  /** Nothing where nobody is billed. */
  first?: string
}

/** With which month the bills of new members begin: the earliest that has fees, or one of the three after it. */
export const FirstBilledMonth = ({ first, ...chips }: FirstBilledMonthProps) =>
  first && (
    <>
      <SectionHeader title="Mulai ditagih" />
      <MonthChips {...chips} first={first} label="Mulai ditagih" count={4} />
    </>
  )
