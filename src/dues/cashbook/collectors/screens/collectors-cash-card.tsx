/*
 * Shows one card for each collector in the list it is given, and nothing when the list is empty. A
 * holder with a warning gets a notice card with that warning as its title; any other gets a plain
 * row with the name and the amount.
 */
import SavingsIcon from 'icon:money_bag'
import { ListRow } from '../../../../page/rows/list-row'
import { NoticeCard } from '../../../../page/rows/notice-card'
import { RowGroup } from '../../../../page/rows/row-group'
import { formatRupiah } from '../../../../shared/money'
import type { loadCollectorsCash } from '../cash-holders'

/**
 * Stands on both kinds of card, so it has to make sense with or without a warning.
 */
const hint = 'Tunai yang dipegang penagih. Diserahkan lewat tombol Setor ke bendahara di HP-nya.'

/** Who walks around with the group's cash; whoever has done so for too long stands out. */
export const CollectorsCashCard = ({ holders }: { holders: ReturnType<typeof loadCollectorsCash> }) =>
  holders.map(({ userId, name, amountIdr, warning }) =>
    warning ? (
      <NoticeCard
        key={userId}
        tone="warning"
        icon={<SavingsIcon />}
        title={warning}
        testId={`home-held-${userId}`}
      >
        {hint}
      </NoticeCard>
    ) : (
      <RowGroup key={userId}>
        <ListRow
          icon={<SavingsIcon />}
          title={`Setoran ${name} ${formatRupiah(amountIdr)}`}
          titleTone="strong"
          detail={hint}
          wholeDetail
          testId={`home-held-${userId}`}
        />
      </RowGroup>
    ),
  )
