import ReceiptIcon from '@mui/icons-material/ReceiptLongOutlined'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { useAnswer } from '../../../page/door'
import { SearchField } from '../../../page/fields/search-field'
import { PageFrame } from '../../../page/frame/frame'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { type Close, push } from '../../../page/stack/stack'
import { formatRupiah } from '../../../shared/money'
import { textSearch } from '../../../shared/text'
import type { OwingPayer } from '../answers/payment-form'
import { PaymentPage } from './payment-page'

/** So many still fit on a screen or two: nobody needs to search them. */
const MOST_WITHOUT_SEARCH = 10

/** Who is paying: the oldest debt first. */
export function PayerListPage({ close }: { close: Close<void> }) {
  const payers = useAnswer('bills', 'owingPayers')
  const [search, setSearch] = useState('')
  const isFound = textSearch(search)
  const found = payers.filter(({ payer }) => isFound(payer))
  const take = async (memberId: string) => {
    const paid = await push<true>(leave => <PaymentPage start={{ memberId }} isChosen close={leave} />)
    if (paid) close()
  }
  const row = ({ memberId, payer, billNumber, bills, rest }: OwingPayer) => (
    <ListRow
      icon={<ReceiptIcon />}
      title={payer}
      detail={`${bills} tagihan · ${formatRupiah(rest)}`}
      onClick={() => take(memberId)}
      testId={`pay-room-${billNumber}`}
    />
  )
  return (
    <PageFrame
      title="Terima pembayaran"
      top={
        payers.length > MOST_WITHOUT_SEARCH && (
          <SearchField label="Cari nama atau nomor" value={search} onChange={setSearch} testId="pay-search" />
        )
      }
    >
      {payers.length === 0 ? (
        <EmptyStateText text="Semua tagihan yang terbit sudah lunas." />
      ) : (
        <>
          <Typography color="textSecondary">Pilih yang membayar (yang telat paling atas).</Typography>
          {found.length > 0 ? (
            <LongList items={found} keyOf={({ memberId }) => memberId} row={row} testId="pay-rooms" />
          ) : (
            <EmptyStateText text="Tidak ada yang cocok." />
          )}
        </>
      )}
    </PageFrame>
  )
}
