/*
 * Lists the bills of the `doubtful` answer, each with its period, or says that everything has been
 * checked when there are none.
 */
import DoneIcon from 'icon:check_circle'
import { useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { EmptyState } from '../../../page/rows/empty-state'
import { LongList } from '../../../page/rows/long-list'
import { BILL_ROW_HEIGHT, BillRow } from './bill-row'

/** Each bill asks on its own page. */
export function DoubtfulBillsScreen() {
  // No state is kept here: what is shown follows from the answer alone.
  const bills = useAnswer('bills', 'doubtful')
  return (
    <PageFrame title="Mungkin dicatat dua kali" testId="bills-doubtful">
      {bills.length === 0 ? (
        <EmptyState icon={<DoneIcon />} text="Semua sudah diperiksa" />
      ) : (
        <LongList
          items={bills}
          keyOf={({ id }) => id}
          row={bill => <BillRow bill={bill} showPeriod />}
          rowHeight={BILL_ROW_HEIGHT}
        />
      )}
    </PageFrame>
  )
}
