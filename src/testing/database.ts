import type { AppDatabase } from '../core/database'
import { openAppDatabase } from '../core/open-database'
import { connect } from '../platform/sqlite'
import { sqlite } from './sqlite'

/** Empty books in memory, on the program's schema. */
export const memoryDatabase = (): AppDatabase => openAppDatabase(connect(sqlite, ':memory:'))
