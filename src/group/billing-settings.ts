/*
 * Checks the given billing settings, merges them into the dues settings and writes an audit entry.
 * All checks on the values come before the merge, so a refused value stores nothing.
 */
import { insertAuditLog } from '../core/audit-log'
import type { ServiceContext } from '../core/service-context'
import { newInvalidError } from '../shared/errors'
import { greetings } from '../shared/labels/group'
import { type DuesSettings, mergeDuesSettings } from './settings'

export type DuesBillingSettings = Pick<
  DuesSettings,
  'greeting' | 'useCreditAuto' | 'autoCash' | 'reminderSteps' | 'collectorQris' | 'shortName'
>

/** How the group's bills speak and remind; whatever isn't given stays as it is. */
export function saveDuesBillingSettings(
  context: ServiceContext,
  { shortName, ...given }: Partial<DuesBillingSettings>,
): void {
  const { greeting, collectorQris } = given
  if (greeting !== undefined && !greetings.some(({ code }) => code === greeting))
    throw newInvalidError('Salam tidak dikenal')
  // Undefined passes through as not given, but an empty list is checked and kept, which turns
  // reminders off.
  const reminderSteps = given.reminderSteps && checkReminderSteps(given.reminderSteps)
  const trimmedName = shortName?.trim()
  // A name of spaces only becomes an empty string, which skips the length check and is passed on
  // as given.
  if (trimmedName && trimmedName.length > 40) throw newInvalidError('Nama singkat paling banyak 40 huruf')
  mergeDuesSettings(context, { ...given, reminderSteps, shortName: trimmedName })
  // Null in the entry means the setting wasn't given; an empty list of steps stays an empty list.
  insertAuditLog(context.db, context.user.id, 'VIVOV_BILLING_SETTINGS', 'settings', {
    after: {
      greeting: greeting ?? null,
      steps: reminderSteps ?? null,
      collectorQris: collectorQris ?? null,
    },
  })
}

function checkReminderSteps(given: readonly number[]): number[] {
  // Duplicates go before the count, so [15, 5, 5] becomes [5, 15] and is accepted. The comparison
  // is numeric because the default sort would put 15 before 5.
  const steps = [...new Set(given)].sort((a, b) => a - b)
  if (steps.length > 2) throw newInvalidError('Paling banyak 2 pengingat sesudah jatuh tempo')
  if (steps.some(days => days < 1 || days > 60))
    throw newInvalidError('Pengingat 1 sampai 60 hari sesudah jatuh tempo')
  return steps
}
