/*
 * Lists members with months of unpaid bills and leads from a row to that member's detail. Nothing
 * is filtered or added up here: the three months in the title and in the empty text have to agree
 * with what the `longUnpaid` answer selects.
 */
import ClockIcon from 'icon:schedule'
import { useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { NoticeCard } from '../../../page/rows/notice-card'
import { push } from '../../../page/stack/stack'
import { formatRupiah } from '../../../shared/money'
import { formatPeriodLabel } from '../../../shared/periods'
import { MemberDetailScreen } from './member-detail-screen'

/** Whom an officer should visit. */
export function LongUnpaidScreen() {
  const members = useAnswer('members', 'longUnpaid')
  // The notice about keeping the list private stands outside the condition, so it shows for an
  // empty list too. A row for 4 months reads "4 bulan sejak", then the earliest month and the
  // total owed.
  return (
    <PageFrame title="Belum bayar 3 bulan atau lebih" testId="long-unpaid">
      <NoticeCard tone="info">
        Daftar ini hanya di HP pengurus. Ajak bicara baik-baik; jangan kirim daftar ini ke grup WA warga.
      </NoticeCard>
      {members.length === 0 ? (
        <EmptyStateText text="Tidak ada yang belum bayar 3 bulan atau lebih." />
      ) : (
        <LongList
          items={members}
          keyOf={({ memberId }) => memberId}
          row={({ memberId, code, name, months, earliest, total }) => (
            <ListRow
              icon={<ClockIcon />}
              title={`${code} · ${name}`}
              detail={`${months} bulan sejak ${formatPeriodLabel(earliest)} · ${formatRupiah(total)}`}
              onClick={() => push(() => <MemberDetailScreen memberId={memberId} />)}
              testId={`long-${code}`}
            />
          )}
        />
      )}
    </PageFrame>
  )
}
