import type { AppDatabase } from '../../core/database'
import { businessName } from '../../setup/business-profile'
import { loadDuesSettings } from './settings'

/** What the group is called in messages. */
export const communityShortName = (db: AppDatabase): string =>
  loadDuesSettings(db).shortName?.trim() || businessName(db)
