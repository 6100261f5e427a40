/*
 * Lays out the closing report of one period, and that of a whole year, as printable papers. Both
 * take a `ClosingSnapshot`, turn it into the same sequence of lines and put it in a common frame
 * with signers and footer. They differ in the expenses, which the caller prepares: item by item
 * for a period, summed by purpose for a year. Only a published period hands its hash to the frame.
 */
import { editionConfig } from '../../../core/config'
import type { AppDatabase } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { buildTextPdf, type PdfLine } from '../../../documents/pdf/text-pdf'
import { businessAddressLine, groupName } from '../../../group/group-name'
import { loadDuesSettings } from '../../../group/settings'
import { formatDateLong, formatDayMonthShort } from '../../../shared/dates'
import { closingWords } from '../../../shared/labels/closings'
import { formatRupiah } from '../../../shared/money'
import { closingIsPublished, loadVivovClosing } from '../closings'
import { shortFingerprint } from '../fingerprint'
import { loadClosingReport, yearlyCashReport } from '../report/reports'
import type { ClosingSnapshot, OutItem } from '../report/snapshot'
import { balanceItems, heading, itemLine, plainLine, rule, section, spacer, totalLine } from './pdf-lines'
import { paidSuffix } from './report-texts'

export function buildClosingReportPdf(context: ServiceContext, period: string): Uint8Array<ArrayBuffer> {
  const { db } = context
  const report = loadClosingReport(context, period)
  const closing = loadVivovClosing(db, period)
  // A hash stored on a closing that isn't published is ignored, so a draft can't bear a
  // fingerprint. The subtitle goes by the same value: without a hash it says the report isn't out.
  const hash = closing && closingIsPublished(closing) ? closing.textHash : null
  return buildTextPdf({
    ...reportFrame(db, hash),
    title: `Laporan Kas ${report.label}`,
    subtitle: `${closingReviewLine(report)}${hash ? '' : ' · Belum terbit'}`,
    lines: closingReportPdfLines(report, report.out.items.map(expenseLine)),
  })
}

/** A year's expenses would fill a book: it tells them by purpose. */
export function buildYearlyReportPdf(context: ServiceContext, year: number): Uint8Array<ArrayBuffer> {
  const report = yearlyCashReport(context, year)
  const { months = [], out } = report
  // Months without money in or out get no line, yet the chart below keeps them, so its bars stay
  // evenly spread over the year.
  const monthLines = months
    .filter(month => month.in > 0 || month.out > 0)
    .map(month =>
      itemLine(`${month.label}  masuk ${formatRupiah(month.in)}`, `keluar ${formatRupiah(month.out)}`),
    )
  const expenses = out.groups.map(({ label, amount }) => itemLine(label, amount))
  // The yearly paper passes no hash, so its footer never shows a fingerprint.
  return buildTextPdf({
    ...reportFrame(context.db, null),
    title: `Laporan Kas Tahun ${year}`,
    subtitle: 'Untuk rapat warga',
    lines: [heading('Per bulan'), ...monthLines, spacer, ...closingReportPdfLines(report, expenses)],
    chart: {
      title: 'Uang masuk dan keluar per bulan',
      firstLabel: 'Uang masuk',
      secondLabel: 'Uang keluar',
      bars: months.map(month => ({ first: month.in, second: month.out, label: month.label })),
    },
  })
}

const reportFrame = (db: AppDatabase, hash: string | null) => ({
  heading: groupName(db),
  headingDetail: businessAddressLine(db),
  signers: ['Bendahara', 'Ketua'],
  footer: closingPdfFooter(db, hash),
})

/**
 * Either part may be missing: no hash gives null, and a group that turned `madeWith` off gives
 * false. Both are filtered out before joining, so no lone separator is left, and with neither the
 * footer is empty.
 */
const closingPdfFooter = (db: AppDatabase, hash: string | null): string =>
  [hash && `sidik ${shortFingerprint(hash)}`, loadDuesSettings(db).madeWith && editionConfig.madeWith]
    .filter(Boolean)
    .join('  ·  ')

/**
 * An import is told first, whatever its review says. Name, position and date are read only once
 * the mode is CHECKED, and a reason only when the check was skipped.
 */
function closingReviewLine({ imported, review }: ClosingSnapshot): string {
  if (imported) return closingWords.imported
  if (review.mode === 'CHECKED')
    return `Diperiksa ${review.name}, ${review.position}, ${formatDateLong(review.on)}`
  return review.mode === 'SKIPPED'
    ? withDetail(closingWords.unchecked, review.reason)
    : closingWords.unchecked
}

const withDetail = (text: string, detail: string): string => (detail ? `${text}: ${detail}` : text)

/**
 * An entry with the group Fotokopi, no label and no receipt reads "7 Apr  Fotokopi (tanpa nota)".
 */
const expenseLine = ({ on, group, label, amount, receipt }: OutItem): PdfLine =>
  itemLine(
    `${formatDayMonthShort(on, false)}  ${withDetail(group, label)}${receipt ? '' : ' (tanpa nota)'}`,
    amount,
  )

/**
 * `expenses` must add up to `out.total`, which is printed above them from the report and not
 * summed here.
 */
function closingReportPdfLines(report: ClosingSnapshot, expenses: readonly PdfLine[]): PdfLine[] {
  const { opening, out, diff, closing, reliefs, members } = report
  const moves = report.moves.map(({ from, to, reason, amount }) =>
    itemLine(`${from} ke ${to}: ${reason}`, amount),
  )
  const transfers = report.transfers.map(({ from, to, amount }) => itemLine(`${from} ke ${to}`, amount))
  // A campaign without a target, stored as 0, shows its name alone beside what was collected.
  const campaigns = report.campaigns.map(({ name, target, collected }) =>
    itemLine(target > 0 ? `${name} (target ${formatRupiah(target)})` : name, collected),
  )
  // The lines follow the sum: opening, plus money in, minus money out, plus the signed difference,
  // gives the closing balance. A difference of 0 is left out like a missing one, and `section`
  // drops its title when a list is empty. Moves between funds or accounts come after the total
  // because they don't change it.
  return [
    totalLine('Saldo awal', opening.total),
    rule,
    totalLine('Uang masuk', report.in.total),
    ...report.in.groups.map(({ label, amount }) => itemLine(label + paidSuffix(report, label), amount)),
    spacer,
    totalLine('Uang keluar', out.total),
    ...expenses,
    ...(diff?.amount
      ? [spacer, totalLine(withDetail(closingWords.difference, diff.reason), diff.amount)]
      : []),
    rule,
    totalLine('Saldo akhir', closing.total),
    ...balanceItems(closing.accounts),
    ...section('Saldo per pos dana', balanceItems(closing.funds)),
    ...section('Pindah pos dana', moves),
    ...section('Pindah akun kas', transfers),
    ...section('Vivov khusus', campaigns),
    ...(reliefs > 0 ? [plainLine(`Keringanan berjalan: ${reliefs} ${members?.word ?? 'anggota'}`)] : []),
    ...report.warnings.map(warning => plainLine(`Perhatian: ${warning}`)),
  ]
}
