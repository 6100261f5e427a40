/*
 * Shows recorded activity, narrowed by period, logins only, staff member and outlet. The filter is
 * one piece of local state: each control merges its own change into it, and the whole filter goes
 * along with the 'activity' question. The answer brings back the entries together with the choices
 * for both select fields, so list and choices come from one source. The outlet field appears only
 * from two outlets on, and sensitive entries get a warning icon and stronger tones.
 */
import HistoryIcon from 'icon:history'
import WarningIcon from 'icon:warning'
import { useState } from 'react'
import { useAnswer } from '../../page/door'
import { ChipLine, ChoiceChipRow, FilterChip } from '../../page/fields/choice-chips'
import { SelectField } from '../../page/fields/select-field'
import { PageFrame } from '../../page/frame/frame'
import { Columns } from '../../page/layout/stacks'
import { EmptyStateText } from '../../page/rows/empty-state'
import { ListRow } from '../../page/rows/list-row'
import { LongList } from '../../page/rows/long-list'
import { SectionHeader } from '../../page/rows/section-header'
import type { ActivityFilter } from '../activity-log'

/**
 * The values are text while the filter holds `days` as a number, so the chip row converts both
 * ways: a tap on '7' stores 7, and 7 is shown as '7'. A value added here has to read as a number.
 */
const periods = [
  { value: '1', label: 'Hari ini' },
  { value: '7', label: '7 hari' },
  { value: '30', label: '30 hari' },
]

/** Who did what lately. What touches money taken back, approvals or the staff's rights stands out. */
export function ActivityLogScreen() {
  const [filter, setFilter] = useState<ActivityFilter>({ days: 1 })
  const { entries, staff, outlets } = useAnswer('access', 'activity', filter)
  // Lays the changes over the filter of this rendering, so the other controls keep their values: {
  // days: 1 } with { days: 30 } and then a `userId` ends with both. A key given as undefined also
  // overwrites, which is how choosing everybody removes an earlier `userId`.
  const change = (changes: Partial<ActivityFilter>) => setFilter({ ...filter, ...changes })
  return (
    <PageFrame title="Aktivitas">
      <ChipLine>
        <ChoiceChipRow
          label="Masa"
          options={periods}
          value={String(filter.days)}
          onChange={days => change({ days: Number(days) })}
          testId="activity-days"
        />
        <FilterChip
          label="Hanya login"
          value={filter.loginsOnly ?? false}
          onChange={loginsOnly => change({ loginsOnly })}
          testId="activity-logins"
        />
      </ChipLine>
      <Columns least={160}>
        <SelectField
          label="Staf"
          options={withAll('Semua staf', staff)}
          value={filter.userId ?? ''}
          onChange={id => change({ userId: id || undefined })}
          testId="activity-staff"
        />
        {outlets.length >= 2 && (
          <SelectField
            label="Outlet"
            options={withAll('Semua outlet', outlets)}
            value={filter.locationId ?? ''}
            onChange={id => change({ locationId: id || undefined })}
            testId="activity-outlet"
          />
        )}
      </Columns>
      <SectionHeader title={`Riwayat (${entries.length})`} />
      {entries.length === 0 ? (
        <EmptyStateText text="Belum ada aktivitas" />
      ) : (
        <LongList
          items={entries}
          keyOf={entry => entry.id}
          row={({ title, detail, sensitive }) => (
            <ListRow
              icon={sensitive ? <WarningIcon /> : <HistoryIcon />}
              iconTone={sensitive ? 'error' : undefined}
              title={title}
              titleTone={sensitive ? 'strong' : undefined}
              detail={detail}
            />
          )}
        />
      )}
    </PageFrame>
  )
}

/**
 * Puts the choice for everything first, under the empty value. The select fields show an undefined
 * filter field as '' and turn '' back into undefined when chosen, so no id may be empty.
 */
const withAll = (all: string, choices: readonly { id: string; name: string }[]) => [
  { value: '', label: all },
  ...choices.map(({ id, name }) => ({ value: id, label: name })),
]
