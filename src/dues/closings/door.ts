/*
 * Names the closing operations that callers can ask for and ties each to its function, marked as a
 * read or a write. Only the yearly export is put together here: it turns a year into the first and
 * last day that the cash book sheet should cover.
 */
import { read, write } from '../../app/door'
import { xlsxFile } from '../../documents/named-file'
import { loadReportPeriods, loadYearSummary } from './answers/cash-reports'
import { loadClosingPage } from './answers/closing-page'
import {
  checkClosingReport,
  publishClosing,
  recordClosingActualCash,
  requestClosingFix,
  sendClosingForReview,
} from './closing-steps'
import { buildCashBookXlsx } from './documents/cash-book-sheet'
import { buildClosingReportPdf, buildYearlyReportPdf } from './documents/report-pdf'
import { closingReportShareText } from './documents/report-texts'

/**
 * The keys are what callers ask by, as in `ask('closings', 'publish', …)`, so renaming one breaks
 * its callers. For 2024, `exportYear` covers 2024-01-01 to 2024-12-31.
 */
export const closings = {
  periods: read(loadReportPeriods),

  page: read(loadClosingPage),
  saveCount: write(recordClosingActualCash),
  send: write(sendClosingForReview),
  approve: write(checkClosingReport),
  giveBack: write(requestClosingFix),
  publish: write(publishClosing),
  text: read(closingReportShareText),
  pdf: read(buildClosingReportPdf),

  year: read(loadYearSummary),
  yearPdf: read(buildYearlyReportPdf),
  exportYear: write((context, year: number) =>
    xlsxFile(`buku-kas-${year}`, buildCashBookXlsx(context, `${year}-01-01`, `${year}-12-31`)),
  ),
}
