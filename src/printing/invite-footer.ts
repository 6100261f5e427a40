/*
 * Adds an invitation with the build's web address to receipts and shared documents while the
 * group's switch is on. The switch is a stored setting, read anew for each paper, so a change
 * shows on the next one. The settings preview uses the same lines as the footer.
 */
import { insertAuditLog } from '../core/audit-log'
import { productConfig } from '../core/config'
import { type AppDatabase, inTransaction } from '../core/database'
import { hasPermission, requirePermission, type ServiceContext } from '../core/service-context'
import { getSetting, putSetting } from '../core/settings'
import { nowIso } from '../core/time'
import { buildSettings } from '../shared/build-settings'
import {
  centeredWrappedLines,
  type ReceiptLine,
  receiptLine,
  renderLinesToText,
} from '../shared/receipt-lines'
import type { PaperChannel } from './paper'
import { paperColumns, readPrinterSettings } from './printer-settings'

const KEY = 'invite'

const { settingTitle, settingHint, invitation, noAddress } = productConfig.invite

/**
 * Only a stored `true` counts: a missing setting or any other value means off.
 */
const isInviteOn = (db: AppDatabase): boolean => getSetting<{ on?: unknown } | null>(db, KEY)?.on === true

/** Empty while the group doesn't want to invite, or the build names no address. */
const inviteAddress = (db: AppDatabase): string => (isInviteOn(db) ? buildSettings.inviteAddress : '')

export function setInviteFooter(context: ServiceContext, on: boolean): void {
  const { db, user } = context
  requirePermission(context, 'settings.manage')
  // One transaction, so that the switch never changes without its entry in the audit log.
  inTransaction(db, () => {
    putSetting(db, KEY, { on }, nowIso())
    insertAuditLog(db, user.id, 'UPDATE', 'settings', { entityId: KEY, after: { on } })
  })
}

export function appendInviteFooter(
  { db }: ServiceContext,
  lines: ReceiptLine[],
  channel: PaperChannel,
  columns: number,
): ReceiptLine[] {
  const address = inviteAddress(db)
  // The caller's array is never changed: it comes back as it is, or copied with the footer behind
  // it.
  return address ? [...lines, receiptLine(''), ...inviteLines(address, channel, columns)] : lines
}

/**
 * On paper the address becomes a QR code. In a message it stays one unwrapped line, since a break
 * would split it.
 */
const inviteLines = (address: string, channel: PaperChannel, columns: number): ReceiptLine[] => [
  ...centeredWrappedLines(invitation, columns),
  receiptLine(address, channel === 'struk' ? { align: 'center', qr: true } : {}),
]

/** The last line of a shared document. */
export const appendMadeWithCredit = (
  { db }: ServiceContext,
  madeWith: string | undefined,
): string | undefined => [madeWith, inviteAddress(db)].filter(Boolean).join('  ·  ') || undefined

/** The switch, with how the footer would read. */
export function loadInviteSwitch(context: ServiceContext) {
  const { db } = context
  // Taken past the switch, so that the preview shows the footer even while it is off.
  const address = buildSettings.inviteAddress
  const columns = paperColumns(readPrinterSettings(db))
  return {
    on: isInviteOn(db),
    canChange: hasPermission(context, 'settings.manage'),
    title: settingTitle,
    hint: settingHint,
    note: address ? undefined : noAddress,
    preview: renderLinesToText(inviteLines(address, 'teks', columns), columns).trimEnd(),
  }
}
