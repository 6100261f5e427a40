import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** One folder for all the books of a run. The runner kills its workers, so they can't clear up after themselves. */
export function setup(): () => void {
  const folder = mkdtempSync(join(tmpdir(), 'lumeka-tests-'))
  process.env.LUMEKA_TEST_FOLDER = folder
  return () => rmSync(folder, { recursive: true, force: true })
}
