/*
 * Times backupDatabase against SQLite's bare VACUUM INTO with an integrity check, both on the same
 * imported books, to show what the app's own copying and checking add.
 */
import { bench, describe } from 'vitest'
import { openAppDatabase } from '../../core/open-database'
import { neighbourhoodImage } from '../../testing/neighbourhood'
import { temporaryStorage } from '../../testing/storage'
import { backupDatabase } from './backups'

const storage = await temporaryStorage()
const databasePath = 'lumeka.db'
storage.importBytes(databasePath, await neighbourhoodImage())
const db = openAppDatabase(storage.open(databasePath))
const rounds = { iterations: 3, time: 0, warmupIterations: 1, warmupTime: 0 }

describe('a checked backup of 1,000 houses with three years of payments', () => {
  bench(
    'SQLite',
    () => {
      db.connection.exec("VACUUM INTO '/plain.db'")
      const copy = storage.open('plain.db')
      copy.exec('PRAGMA integrity_check')
      copy.close()
      // VACUUM INTO refuses a target that already holds data, so each round must clear its copy
      // for the next.
      storage.remove('plain.db')
    },
    rounds,
  )
  bench('backupDatabase', () => void backupDatabase({ db, storage, databasePath }), rounds)
})
