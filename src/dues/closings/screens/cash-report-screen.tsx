/*
 * Lists the periods whose books can be closed, each with its badge and state, and below them the
 * report of the year. The same list serves as a page of its own and as a tab without a header. A
 * tap on a row opens the closing of that period.
 */
import { type Answer, useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { SectionHeader } from '../../../page/rows/section-header'
import { periodLabel } from '../../../shared/periods'
import { openClosing } from './closing-screen'
import { stageSign } from './stage-sign'
import { YearReport } from './year-report'

export const CashReportScreen = () => (
  <PageFrame title="Laporan & tutup buku" testId="reports-list">
    <CashReports />
  </PageFrame>
)

/** A congregation closes its books every week, and has them on a tab of the home. */
export const CashReportTab = () => (
  <PageFrame header={null} testId="tab-reports">
    <CashReports />
  </PageFrame>
)

function CashReports() {
  // Without thisYear in the answer the year's report is left out altogether.
  const { periods, thisYear } = useAnswer('closings', 'periods')
  return (
    <>
      <SectionHeader title="Tutup buku" />
      <LongList
        items={periods}
        keyOf={({ period }) => period}
        row={row => (
          <ListRow
            {...stageSign(row.stage)}
            title={periodLabel(row.period)}
            detail={stateText(row)}
            onClick={() => openClosing(row.period)}
            testId={`report-${row.period}`}
          />
        )}
      />
      {thisYear && <YearReport thisYear={thisYear} />}
    </>
  )
}

function stateText({
  isBegun,
  isDue,
  stage,
  fingerprint,
}: Answer<'closings', 'periods'>['periods'][number]): string {
  // Must come before the look at the stage: a period that nobody has begun carries a stage too,
  // and would otherwise read as a draft.
  if (!isBegun) return isDue ? 'Siap ditutup' : 'Belum ditutup'
  return {
    draft: 'Draf',
    sent: 'Menunggu diperiksa Ketua',
    checked: 'Sudah diperiksa Ketua',
    published: `Terbit · sidik ${fingerprint}`,
  }[stage]
}
