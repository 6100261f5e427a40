import { type AppEnv, requireServiceContext } from '../app/environment'
import { persistErrorLog } from '../app/error-log'
import type { Reception } from '../app/reception'
import { draftDueBillsInBackground } from '../billing/schedules/schedule-runs'
import { inSlices } from '../core/slices'
import { autoMergeCustomersByPhone } from '../customers/auto-merge'
import { runDailyLoyaltyJobIfDue } from '../customers/loyalty-jobs'
import { prunePaymentProofFiles } from '../dues/bills/payment-proofs'
import { countAhead } from '../dues/ledger/kept-sums'
import { hasBusinessProfile } from '../group/business-profile'
import { faultSource } from '../shared/error-summary'
import { deleteOldPhotos } from './old-photos'

/** When a job runs; "opening" is while the officer signs in, on "return" the program has come back from the background. */
export type Rhythm = 'opening' | 'start' | 'return' | 'quarter-minute' | 'minute' | 'hour'

/** Work that nobody asks for. It decides for itself whether there is something to do. */
export interface Job {
  readonly when: readonly Rhythm[]
  run(env: AppEnv): unknown
}

/** The first screens come before everything that nobody waits for. */
const OPENING_PAUSE_MS = 100
const START_PAUSE_MS = 3000

const everyMs = { 'quarter-minute': 15_000, minute: 60_000, hour: 3_600_000 }

/** Each subsystem adds its own. */
export const jobs: readonly Job[] = [
  { when: ['opening'], run: ({ db }) => hasBusinessProfile(db) && inSlices(db, countAhead(db)) },
  { when: ['start'], run: env => deleteOldPhotos(env.files) },
  { when: ['start'], run: prunePaymentProofFiles },
  { when: ['start'], run: ({ db }) => autoMergeCustomersByPhone(db, { fullScan: true }) },
  { when: ['minute'], run: env => env.session && runDailyLoyaltyJobIfDue(requireServiceContext(env)) },
  { when: ['hour'], run: env => env.session && draftDueBillsInBackground(requireServiceContext(env)) },
  { when: ['minute'], run: env => persistErrorLog(env.errorLog) },
]

/** Runs the jobs in their rhythms; answers the function to call when the program comes back into view. */
export function startJobs(
  env: AppEnv,
  list: readonly Job[],
  { recordFault, noticeChanges }: Pick<Reception, 'recordFault' | 'noticeChanges'>,
): () => void {
  async function run(rhythm: Rhythm): Promise<void> {
    for (const job of list) {
      if (!job.when.includes(rhythm)) continue
      try {
        await job.run(env)
      } catch (error) {
        const source = faultSource(error, 'job')
        if (source) recordFault(error, source)
      }
      noticeChanges()
    }
  }
  for (const [rhythm, ms] of Object.entries(everyMs)) setInterval(() => run(rhythm as Rhythm), ms)
  setTimeout(() => run('opening'), OPENING_PAUSE_MS)
  setTimeout(() => run('start'), START_PAUSE_MS)
  return () => run('return')
}
