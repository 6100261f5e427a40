/*
 * Puts a closing report into words, as a message for the group's chat and as sentences to be read
 * aloud. The chat text is assembled line by line in code, while the weekly text fills the
 * placeholders of a template from the edition's configuration. Both work on a `ClosingSnapshot`,
 * but only the chat text loads it itself.
 */
import { editionConfig } from '../../../core/config'
import type { ServiceContext } from '../../../core/service-context'
import { publicReportLink } from '../../../group/resident-links'
import { differenceWords } from '../../../shared/cash-count'
import { formatDateLong } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import { lowerFirst } from '../../../shared/text'
import { loadClosingReport } from '../report/reports'
import type { ClosingSnapshot } from '../report/snapshot'

/** For the group's chat. */
export const closingReportShareText = (context: ServiceContext, period: string): string =>
  closingReportWhatsAppText(loadClosingReport(context, period), publicReportLink(context.db))

function closingReportWhatsAppText(report: ClosingSnapshot, link: string | undefined): string {
  const { opening, out, diff, closing } = report
  // Only funds at exactly 0 are dropped. One below zero must stay, or the funds listed wouldn't
  // add up to the closing balance: 1.657.000 and -7.000 make 1.650.000.
  const funds = closing.funds
    .filter(({ amount }) => amount !== 0)
    .map(({ name, amount }) => withAmount(name, amount))
  // The optional parts are spread in as empty lists, so a missing difference or link leaves no
  // blank line behind.
  return [
    `Laporan Kas ${report.group}`,
    `${report.label} (${closingReviewShort(report)})`,
    '',
    `Saldo awal: ${formatRupiah(opening.total)}`,
    `Uang masuk: ${formatRupiah(report.in.total)}`,
    ...report.in.groups.map(
      ({ label, amount }) => `  ${withAmount(label, amount)}${paidSuffix(report, label)}`,
    ),
    `Uang keluar: ${formatRupiah(out.total)}`,
    ...out.groups.map(({ label, amount }) => `  ${withAmount(label, amount)}`),
    ...(diff?.amount
      ? [`Selisih kas: ${differenceWords(diff.amount)}${diff.reason && ` (${diff.reason})`}`]
      : []),
    `Saldo akhir: ${formatRupiah(closing.total)}`,
    ...(funds.length > 0 ? [`  ${funds.join(' · ')}`] : []),
    ...(link ? ['', `Rincian & foto nota: ${link}`] : []),
  ].join('\n')
}

/**
 * As on paper, an import outranks the review. The reason for a skipped check isn't told here.
 */
function closingReviewShort({ imported, review }: ClosingSnapshot): string {
  if (imported) return 'diimpor dari catatan lama'
  return review.mode === 'CHECKED' ? `diperiksa ${review.name}, ${review.position}` : 'belum diperiksa Ketua'
}

const withAmount = (label: string, amount: number): string => `${label} ${formatRupiah(amount)}`

/** Behind the dues among the money that came in: " (38 dari 40 rumah lunas)". */
export const paidSuffix = ({ members }: ClosingSnapshot, label: string): string =>
  members?.group === label ? ` (${members.paid} dari ${members.of} ${members.word} lunas)` : ''

/** What is read out before the service. */
export function buildWeeklyReportText(report: ClosingSnapshot): string {
  const { out, diff } = report
  const income = report.in.groups.map(({ label, amount }) => withAmount(label, amount))
  // Expenses stand in brackets within a sentence, hence the small first letter: "fotokopi
  // Rp50.000".
  const expenses = out.groups.map(({ label, amount }) => withAmount(lowerFirst(label), amount))
  // The keys are the names the template uses between braces. A name that isn't among them would be
  // read out as "undefined".
  const values: Record<string, string> = {
    kelompok: report.group,
    tanggal: weekRangeText(report.from, report.to),
    saldo_awal: formatRupiah(report.opening.total),
    rincian_masuk: income.join('. ') || 'Belum ada uang masuk',
    keluar: formatRupiah(out.total),
    rincian_keluar: expenses.join(', '),
    saldo_akhir: formatRupiah(report.closing.total),
  }
  // The template has no placeholder for the difference, so it gets a sentence of its own, or
  // nothing when the count agreed.
  const difference = diff?.amount ? `Selisih kas ${differenceWords(diff.amount)}. ` : ''
  // The difference goes in first, while the closing balance can still be found by its placeholder;
  // once that is filled, the search would match nothing. Without expenses the brackets stay empty,
  // and the last step removes them: "Pengeluaran Rp0 ()" becomes "Pengeluaran Rp0".
  return editionConfig.weeklyReportText
    .replace('Saldo {saldo_akhir}', closing => difference + closing)
    .replace(/\{(\w+)\}/g, (_, key) => values[key])
    .replaceAll(' ()', '')
}

/** The first day says only what the last doesn't say for both. */
export function weekRangeText(first: string, last: string): string {
  const sharesYear = first.slice(0, 4) === last.slice(0, 4)
  // Counts the words kept of the first date: the day within one month ("1 sampai 7 April 2024"),
  // day and month within one year, and all three across years ("29 Desember 2025 sampai 4 Januari
  // 2026").
  const words = first.slice(0, 7) === last.slice(0, 7) ? 1 : sharesYear ? 2 : 3
  return `${formatDateLong(first).split(' ', words).join(' ')} sampai ${formatDateLong(last)}`
}
