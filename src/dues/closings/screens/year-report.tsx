/*
 * Shows a year's cash report with a bar chart, lets the officer page through the years, and shares
 * it as a PDF or a spreadsheet. The chosen year drives the question to the books, and the answer's
 * own year goes into the title, the file names and the exports. Where the answer has no figures,
 * its refusal takes the place of the chart.
 */
import PdfIcon from 'icon:picture_as_pdf'
import TableIcon from 'icon:table'
import { useState } from 'react'
import { Button, ButtonRow } from '../../../page/buttons/button'
import { ask, useAction, useAnswer } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { BackForward } from '../../../page/fields/back-forward'
import { Card } from '../../../page/layout/stacks'
import { Text } from '../../../page/layout/text'
import { SectionHeader } from '../../../page/rows/section-header'
import { shareGeneratedFile } from '../../../page/sharing'
import { formatRupiah } from '../../../shared/money'
import type { MonthLine } from '../report/snapshot'
import styles from './year-report.module.css'

/** What the officers take to the members' meeting. */
export function YearReport({ thisYear }: { thisYear: number }) {
  // Undefined stands for the present year. Going back from 2024 stores 2023, which stays; going
  // forward again stores undefined, so the page moves to 2025 as soon as thisYear does.
  const [chosen = thisYear, setChosen] = useState<number>()
  /** The present one goes on with the calendar. */
  const choose = (next: number) => setChosen(next === thisYear ? undefined : next)
  const { year, shown, refusal, canExport } = useAnswer('closings', 'year', chosen)
  const pdf = useTask(() =>
    shareGeneratedFile(
      `laporan-kas-${year}.pdf`,
      () => ask('closings', 'yearPdf', year),
      `Laporan kas ${year}`,
    ),
  )
  const exportYear = useAction('closings', 'exportYear', {
    // The action has already returned the finished content, so the function only hands it over,
    // whereas the PDF above is fetched when its function runs.
    then: ({ name, content }) =>
      shareGeneratedFile(name, async () => content, `Buku kas ${year}`, content.type),
  })
  return (
    <>
      <SectionHeader title={`Laporan tahunan ${year}`} />
      <Card>
        <BackForward
          label="Untuk rapat warga"
          unit="Tahun"
          onBack={() => choose(chosen - 1)}
          onForward={() => choose(chosen + 1)}
          arrowTestIds={['year-prev', 'year-next']}
        />
        {shown ? (
          <>
            <MonthBars months={shown.months} />
            <ul className={styles.totals} data-testid="year-totals">
              <li data-bar="in">Masuk {formatRupiah(shown.moneyIn)}</li>
              <li data-bar="out">Keluar {formatRupiah(shown.moneyOut)}</li>
              <li>Saldo akhir {formatRupiah(shown.closing)}</li>
            </ul>
          </>
        ) : (
          <Text centered>{refusal}</Text>
        )}
      </Card>
      <ButtonRow>
        <Button icon={<PdfIcon />} busy={pdf.busy} onClick={pdf} testId="year-pdf">
          PDF tahunan
        </Button>
        {canExport && (
          <Button
            icon={<TableIcon />}
            busy={exportYear.busy}
            onClick={() => exportYear(year)}
            testId="cash-export"
          >
            Ekspor Excel
          </Button>
        )}
      </ButtonRow>
    </>
  )
}

function MonthBars({ months }: { months: readonly MonthLine[] }) {
  // Income and expenses share one scale, so their bars can be compared across all months. The 1
  // keeps the divisor above zero: in a year without movements the bars get height 0 instead of
  // NaN.
  const largest = Math.max(1, ...months.flatMap(month => [month.in, month.out]))
  // The largest amount gets 90 pixels, as React reads a bare number for height as pixels. If it is
  // 200,000, an expense of 50,000 gets 50,000 * 90 / 200,000 = 22.5.
  const height = (amount: number) => ({ height: (amount * 90) / largest })
  return (
    <div className={styles.chart} data-testid="year-bars">
      {months.map(month => (
        <div
          key={month.period}
          role="img"
          aria-label={`${month.label}: masuk ${formatRupiah(month.in)}, keluar ${formatRupiah(month.out)}`}
        >
          <i data-bar="in" style={height(month.in)} />
          <i data-bar="out" style={height(month.out)} />
          <span>{month.label}</span>
        </div>
      ))}
    </div>
  )
}
