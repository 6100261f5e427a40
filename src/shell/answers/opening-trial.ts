/*
 * Puts a database through the steps of a start, in order: upgrade, choice of the first screen,
 * list of officers, then the home page as one of them. A step that throws ends the trial;
 * otherwise the officers and the count of unbillable schedules are returned.
 */
import { loadSessionUser } from '../../access/session-user'
import { loadSignInPage } from '../../access/sign-in'
import { type AppEnv, requireServiceContext } from '../../app/environment'
import { loadErrorLog } from '../../app/error-log'
import { countUnbillableSchedules } from '../../billing/schedules/schedule-runs'
import { loadHome } from '../../dues/home/answers/home'
import type { OpeningTrial } from '../../maintenance/backup/restore'
import { AppError } from '../../shared/errors'
import { firstScreen } from '../first-screen'
import { upgradeBooks } from '../start-up'

/**
 * Takes books from elsewhere through a start and on to the owner's home, which shows the most. What fails here would
 * shut the group out.
 */
export const tryOpening: OpeningTrial = (env, db) => {
  upgradeBooks(db)
  const apiAccess = { ...env.apiAccess, db }
  // The session is cleared because the present officer belongs to the other books; apiAccess holds
  // a db of its own, so that is exchanged too.
  const trial: AppEnv = { ...env, db, apiAccess, errorLog: loadErrorLog(db), session: undefined }
  if (firstScreen(trial) === 'welcome') throw new AppError('NO_GROUP', 'belum ada data kelompok di dalamnya')
  const officers = loadSignInPage(trial).officers.map(({ id }) => loadSessionUser(db, id))
  if (officers.length === 0) throw new AppError('NO_OFFICERS', 'tidak ada pengurus yang bisa masuk')
  trial.session = officers.find(({ systemRole }) => systemRole === 'OWNER') ?? officers[0]
  loadHome(requireServiceContext(trial))
  return { officers, unbillable: countUnbillableSchedules(db) }
}
