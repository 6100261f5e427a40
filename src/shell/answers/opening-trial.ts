import { loadSessionUser } from '../../access/session-user'
import { loadSignInPage } from '../../access/sign-in'
import { type AppEnv, requireServiceContext } from '../../app/environment'
import { loadErrorLog } from '../../app/error-log'
import type { AppDatabase } from '../../core/database'
import { loadHome } from '../../dues/home/answers/home'
import { AppError } from '../../shared/errors'
import { firstScreen } from '../first-screen'
import { upgradeBooks } from '../start-up'

/** Takes books from elsewhere through a start and on to an officer's home. What fails here would shut the group out. */
export function tryOpening(env: AppEnv, db: AppDatabase): void {
  upgradeBooks(db)
  const apiAccess = { ...env.apiAccess, db }
  const trial: AppEnv = { ...env, db, apiAccess, errorLog: loadErrorLog(db), session: undefined }
  if (firstScreen(trial) === 'welcome') return
  const [officer] = loadSignInPage(trial).officers
  if (!officer) throw new AppError('NO_OFFICERS', 'tidak ada pengurus yang bisa masuk')
  trial.session = loadSessionUser(db, officer.id)
  loadHome(requireServiceContext(trial))
}
