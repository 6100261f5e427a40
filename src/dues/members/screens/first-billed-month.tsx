import type { ComponentProps } from 'react'
import { MonthChips } from '../../../page/fields/dates/month-chips'
import { SectionHeader } from '../../../page/rows/section-header'

/** With which month the bills of new members begin: the earliest that has fees, or one of the three after it. */
export const FirstBilledMonth = (chips: Omit<ComponentProps<typeof MonthChips>, 'label' | 'count'>) => (
  <>
    <SectionHeader title="Mulai ditagih" />
    <MonthChips {...chips} label="Mulai ditagih" count={4} />
  </>
)
