import { hasOtherUnlimitedApprover, needsOtherApprover } from '../../../access/approvals'
import { openingIsMissing } from '../../../cash/accounts'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { canManageVivov, isChair } from '../../../group/rights'
import { nextPeriodKey, periodKindOfKey } from '../../../shared/periods'
import { findForgottenDrafts } from '../../bills/answers/month-status'
import { accountsToCount } from '../cash-counts'
import { closingPublishedElsewhere } from '../closing-steps'
import { closingAwaitsCheckBy, closingIsLocked, loadVivovClosing } from '../closings'
import { loadClosingReport, reportToBeginWith } from '../report/reports'
import { closingState, orRefusal } from './closing-state'

/** All that the closing of one period shows. What the count differs by, the screen works out while it is typed. */
export function loadClosingPage(context: ServiceContext, period: string) {
  const { db, user } = context
  const closing = loadVivovClosing(db, period)
  return {
    ...closingState(closing),
    publishedElsewhere: closing !== undefined && closingPublishedElsewhere(db, closing),
    isRecalled: closing?.work.isRecalled === true,
    ...orRefusal(() => {
      const report = loadClosingReport(context, period)
      const { opening, in: moneyIn, out, diff, closing: end, warnings } = report
      const { actual = {}, reason = '', fixNote, sentBy } = closing?.work ?? {}
      return {
        report: {
          opening: opening.total,
          moneyIn,
          moneyOut: { total: out.total, groups: out.groups },
          receipts: out.items.filter(({ receipt }) => receipt).length,
          difference: diff ?? undefined,
          closing: end,
          warnings,
        },
        accountsToCount:
          closing && closingIsLocked(closing) ? [] : accountsToCount(context, report, closing?.work),
        count: { actual, reason },
        forgottenBills: findForgottenBills(context, period),
        /** What to do before this period can be closed. */
        doFirst: reportToBeginWith(db, period),
        openingIsMissing: openingIsMissing(db),
        canSetOpening: hasPermission(context, 'settings.manage'),
        fixNote,
        canEdit: canManageVivov(context),
        /** Somebody else could check the report. */
        otherApprover: needsOtherApprover(context),
        isChairsOffice: user.systemRole === 'SUPERVISOR',
        chairHere: closing !== undefined && closingAwaitsCheckBy(context, closing),
        /** Without synchronisation the report stays on this phone. */
        reachesChair: !context.barrierTo('sync'),
        asksChairPin: !isChair(context) || (sentBy === user.id && hasOtherUnlimitedApprover(db, user.id)),
      }
    }),
  }
}

/** Told before the report is out, to whoever can still issue them. */
function findForgottenBills(context: ServiceContext, period: string) {
  if (periodKindOfKey(period) !== 'BULAN' || !canManageVivov(context)) return undefined
  return findForgottenDrafts(context.db, nextPeriodKey(period))
}
