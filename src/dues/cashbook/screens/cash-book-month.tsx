/*
 * Draws one month of the cash book from an answer that its parent has loaded: the stepper, the two
 * totals and the list. It holds no state: a step only calls `onMonth`, and the new month comes
 * back in `cash`.
 */
import { MonthStepper } from '../../../page/fields/dates/month-stepper'
import { Stack } from '../../../page/layout/stacks'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { LongList } from '../../../page/rows/long-list'
import { LabelValueRow } from '../../../page/rows/value-rows'
import { formatRupiah } from '../../../shared/money'
import { CashBookRow } from './cash-book-row'
import type { Cash } from './cash-tab'

/** What came in and went out in a month, the newest first. */
export function CashBookMonth({ cash, onMonth }: { cash: Cash; onMonth: (month: string) => void }) {
  // The month is the one the answer belongs to, so the stepper has a value even before the user
  // has asked for any. The totals come ready with the answer and are not added up from `entries`,
  // which are listed in the order they arrive.
  const { month, entries, names, moneyIn, moneyOut } = cash
  return (
    <>
      <MonthStepper
        value={month}
        onChange={onMonth}
        testId="cash-month"
        arrowTestIds={['cash-prev', 'cash-next']}
      />
      <Stack gap="none">
        <LabelValueRow label="Masuk" value={formatRupiah(moneyIn)} tone="success" testId="cash-in" />
        <LabelValueRow label="Keluar" value={formatRupiah(moneyOut)} tone="error" testId="cash-out" />
      </Stack>
      {entries.length > 0 ? (
        <LongList
          items={entries}
          keyOf={({ id }) => id}
          row={entry => <CashBookRow entry={entry} names={names} />}
          rowHeight={78}
          label="Buku kas"
        />
      ) : (
        <EmptyStateText
          text="Belum ada uang masuk atau keluar bulan ini. Foto nota saat belanja supaya laporan rapi."
          testId="cash-empty"
        />
      )}
    </>
  )
}
