import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type DeviceStorage, openStorage } from '../platform/storage'
import { sqlite } from './database'
import { installPrivateFileSystem } from './opfs'

/** Where this process keeps its private file system. */
export const privateFolder = mkdtempSync(join(process.env.LUMEKA_TEST_FOLDER ?? tmpdir(), 'lumeka-'))
installPrivateFileSystem(privateFolder)
process.on('exit', () => rmSync(privateFolder, { recursive: true, force: true }))

let count = 0

/** A storage of its own for each test. Opened again under the same name, it still has its data. */
export function temporaryStorage(name = `storage-${++count}`): Promise<DeviceStorage> {
  return openStorage(sqlite, name)
}
