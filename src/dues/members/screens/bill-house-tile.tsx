import HouseIcon from 'icon:home'
import { useAnswer } from '../../../page/door'
import { ListRow } from '../../../page/rows/list-row'
import { push } from '../../../page/stack/stack'
import { MemberDetailScreen } from './member-detail-screen'

/** On the page of a bill: the way to whoever has to pay it. */
export function BillHouseTile({ invoiceId }: { invoiceId: string }) {
  const { title, periodLabel, memberId } = useAnswer('members', 'billHouse', invoiceId)
  return (
    <ListRow
      icon={<HouseIcon />}
      title={title}
      detail={periodLabel}
      onClick={memberId ? () => push(() => <MemberDetailScreen memberId={memberId} />) : undefined}
      testId="bill-house"
    />
  )
}
