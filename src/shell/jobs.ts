import { ownerServiceContext } from '../access/session-user'
import { type AppEnv, requireServiceContext } from '../app/environment'
import { persistErrorLog } from '../app/error-log'
import type { Reception } from '../app/reception'
import { draftDueBillsInBackground } from '../billing/schedules/schedule-runs'
import { closeShiftsOfLeavers } from '../cash/leavers'
import { inSlices } from '../core/slices'
import { isJoining } from '../core/sync-settings'
import { appClock } from '../core/time'
import { autoMergeCustomersByPhone } from '../customers/auto-merge'
import { runDailyLoyaltyJobIfDue } from '../customers/loyalty-jobs'
import { countAhead } from '../dues/ledger/kept-sums'
import { hasBusinessProfile } from '../group/business-profile'
import { pushDuePublicProfile, runPublicProfilePushJob } from '../listing/push/push'
import { runAutoBackupIfDue } from '../maintenance/backup/backups'
import { removeRestoreCopy } from '../maintenance/backup/restore'
import { checkForUpdateIfDue } from '../maintenance/update/controller'
import { prunePaymentProofFiles } from '../sales/proofs/payment-proofs'
import { faultSource } from '../shared/error-summary'
import { runDailyReportEmailJob } from '../support/daily-report/email'
import { isDeviceReportDue, sendDeviceReport } from '../support/device-report'
import { runWhatsAppRelayJob } from '../support/relay'
import { refreshSupportTicketReplies } from '../support/tickets/replies'
import { runContactsPushJob } from '../sync/small-jobs'
import { deleteOldPhotos } from './old-photos'

/**
 * When a job runs; "opening" is while the officer signs in, on "return" the program has come back from the background. On
 * "day" another one has begun: a phone's program may stay open for months, and its timers stand still while it sleeps.
 */
export type Rhythm = 'opening' | 'start' | 'return' | 'day' | 'quarter-minute' | 'minute' | 'hour'

/** Work that nobody asks for. It decides for itself whether there is something to do. */
export interface Job {
  readonly when: readonly Rhythm[]
  /** It holds the worker for long: it waits until nobody signs in or saves, and no other job waits for it. */
  readonly needsQuiet?: true
  /** It needs the network, and rests while the program is in the background. */
  readonly onlyInView?: true
  run(env: AppEnv): unknown
}

/** The first screens come before everything that nobody waits for. */
const OPENING_PAUSE_MS = 100
const START_PAUSE_MS = 3000

/** Of a PIN that is being typed the worker hears nothing: before sign-in, only a long silence tells. */
const quietMs = { signedIn: 6000, signedOut: 60_000 }
const QUIET_LOOK_MS = 1000

const everyMs = { 'quarter-minute': 15_000, minute: 60_000, hour: 3_600_000 }

/** Each subsystem adds its own. */
export const jobs: readonly Job[] = [
  { when: ['opening'], run: settleFormerLeavers },
  { when: ['opening'], run: ({ db }) => hasBusinessProfile(db) && inSlices(db, countAhead(db)) },
  { when: ['day', 'hour'], run: env => env.session && draftDueBillsInBackground(requireServiceContext(env)) },
  { when: ['start'], run: env => deleteOldPhotos(env.files) },
  { when: ['start'], run: prunePaymentProofFiles },
  { when: ['start'], run: removeRestoreCopy },
  { when: ['start'], run: ({ db }) => autoMergeCustomersByPhone(db, { fullScan: true }) },
  { when: ['minute'], run: env => env.session && runDailyLoyaltyJobIfDue(requireServiceContext(env)) },
  { when: ['start', 'hour', 'return'], needsQuiet: true, run: runAutoBackupIfDue },
  { when: ['start', 'hour', 'return'], run: runContactsPushJob },
  { when: ['start', 'return'], run: env => void checkForUpdateIfDue(env) }, // no job waits for a slow site
  { when: ['start', 'hour', 'return'], run: runDailyReportEmailJob },
  { when: ['minute'], run: env => persistErrorLog(env.errorLog) },
  { when: ['minute'], onlyInView: true, run: env => pushDuePublicProfile(env.apiAccess) },
  { when: ['start', 'return', 'hour'], run: env => runPublicProfilePushJob(env.apiAccess) },
  { when: ['start', 'return'], onlyInView: true, run: env => refreshSupportTicketReplies(env, true) },
  { when: ['minute'], onlyInView: true, run: env => refreshSupportTicketReplies(env, false) },
  { when: ['minute'], onlyInView: true, run: env => isDeviceReportDue(env.db) && sendDeviceReport(env) },
  { when: ['quarter-minute'], onlyInView: true, run: runWhatsAppRelayJob },
]

/** Books from earlier versions, and those of a backup, can hold open shifts of officers who were switched off. */
function settleFormerLeavers(env: AppEnv): void {
  const owner = ownerServiceContext(env)
  if (owner) closeShiftsOfLeavers(owner)
}

/** Runs the jobs in their rhythms until they are ended; answers what to call when the program leaves the view or is back. */
export function startJobs(
  env: AppEnv,
  list: readonly Job[],
  { recordFault, noticeChanges, hasActedWithin }: Reception,
  ended?: AbortSignal,
): (isInView: boolean) => void {
  let inView = true
  let day = appClock().toDateString()
  const waitingSince = new Map<Job, number>()

  async function run(rhythm: Rhythm): Promise<void> {
    for (const job of list) {
      if (!job.when.includes(rhythm) || (job.onlyInView && !inView)) continue
      if (job.needsQuiet) waitingSince.set(job, performance.now())
      else await runJob(job)
    }
  }

  function noticeNewDay(): void {
    const today = appClock().toDateString()
    if (today !== day) void run('day')
    day = today
  }

  function runWhenQuiet(): void {
    const ms = env.session ? quietMs.signedIn : quietMs.signedOut
    for (const [job, since] of waitingSince) {
      if (performance.now() - since < ms || hasActedWithin(ms)) continue
      waitingSince.delete(job)
      void runJob(job)
    }
  }

  async function runJob(job: Job): Promise<void> {
    if (ended?.aborted || isJoining(env.db)) return
    try {
      await job.run(env)
    } catch (error) {
      const source = faultSource(error, 'job')
      if (source && !ended?.aborted) recordFault(error, source) // the books were closed under it
    }
    noticeChanges()
  }

  const timers = [
    ...Object.entries(everyMs).map(([rhythm, ms]) => setInterval(() => run(rhythm as Rhythm), ms)),
    setInterval(noticeNewDay, everyMs.minute),
    setInterval(runWhenQuiet, QUIET_LOOK_MS),
    setTimeout(() => run('opening'), OPENING_PAUSE_MS),
    setTimeout(() => run('start'), START_PAUSE_MS),
  ]
  ended?.addEventListener('abort', () => timers.forEach(clearInterval))
  return isInView => {
    inView = isInView
    if (!inView) return
    noticeNewDay()
    void run('return')
  }
}
