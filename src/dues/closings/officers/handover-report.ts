/*
 * Turns a stored handover snapshot into report lines, and those lines into a PDF for both officers
 * to sign. The figures come from the snapshot and not from the ledger, so a later payment doesn't
 * change a report that is printed again. Only the heading, with the group's name and address, is
 * read afresh from the database.
 */
import type { ServiceContext } from '../../../core/service-context'
import { buildTextPdf, type PdfLine } from '../../../documents/pdf/text-pdf'
import { businessAddressLine, groupName } from '../../../group/group-name'
import { officerPositionLabel } from '../../../group/officers'
import { requireHandoverView } from '../../../group/rights'
import { formatDateLong } from '../../../shared/dates'
import { handover as handoverTexts } from '../../../shared/labels/group'
import { formatRupiah } from '../../../shared/money'
import { balanceItems, itemLine, plainLine, section, totalLine } from '../documents/pdf-lines'
import { shortFingerprint } from '../fingerprint'
import type { HandoverSnapshot } from './handover-snapshot'
import { getHandover } from './handovers'

/** The same on the screen and on paper. */
export function handoverReportLines(snapshot: HandoverSnapshot): PdfLine[] {
  // The snapshot keeps the position's code, so the label is looked up each time the lines are
  // made.
  const position = officerPositionLabel(snapshot.position)
  const arrears = snapshot.arrears.map(({ code, bills, amount }) =>
    itemLine(`${code} (${bills} tagihan)`, amount),
  )
  // A campaign without a target shows just what was collected. With one, the line reads like
  // "Rp85.000 dari Rp100.000".
  const campaigns = snapshot.campaigns.map(({ name, collected, target }) =>
    itemLine(name, target > 0 ? `${formatRupiah(collected)} dari ${formatRupiah(target)}` : collected),
  )
  const arisans = snapshot.arisans.map(({ name, done, rounds, fund }) =>
    itemLine(`${name}: putaran ${done} dari ${rounds} selesai`, fund),
  )
  // What collectors still carry stands right below the cash total because it is a part of that
  // total, not an addition to it. It is left out at zero, as is the arrears total when no house
  // owes. With no published reports the join gives an empty text, and "Belum ada" takes its place.
  return [
    plainLine(`${position} lama: ${snapshot.from}`),
    plainLine(`${position} baru: ${snapshot.to}`),
    plainLine(`Tanggal: ${formatDateLong(snapshot.on)}`),
    ...section('Saldo per akun kas', balanceItems(snapshot.accounts)),
    totalLine('Jumlah kas', snapshot.total),
    ...(snapshot.withCollectors > 0
      ? [itemLine('Di antaranya masih di penagih', snapshot.withCollectors)]
      : []),
    ...section('Saldo per pos dana', balanceItems(snapshot.funds)),
    ...section('Tunggakan per rumah', arrears, 'Tidak ada tunggakan'),
    ...(arrears.length > 0 ? [totalLine('Jumlah tunggakan', snapshot.arrearsTotal)] : []),
    ...section('Vivov khusus berjalan', campaigns, 'Tidak ada'),
    ...section('Arisan berjalan', arisans, 'Tidak ada'),
    ...section('Laporan kas yang sudah terbit', [itemLine(snapshot.reports.join(', ') || 'Belum ada')]),
  ]
}

export function buildHandoverPdf(context: ServiceContext, id: string): Uint8Array<ArrayBuffer> {
  requireHandoverView(context)
  const { db } = context
  // A cancelled handover throws here, whereas the page answers null for it. The footer carries the
  // same short fingerprint as the page, so paper and record can be compared.
  const { snapshot, textHash } = getHandover(db, id)
  const position = officerPositionLabel(snapshot.position)
  return buildTextPdf({
    heading: groupName(db),
    headingDetail: businessAddressLine(db),
    title: handoverTexts.title,
    subtitle: `${position} · ${formatDateLong(snapshot.on)}`,
    lines: handoverReportLines(snapshot),
    signers: [`${position} lama`, `${position} baru`],
    footer: `sidik ${shortFingerprint(textHash)}`,
  })
}
