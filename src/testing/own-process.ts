import { type ChildProcess, spawn } from 'node:child_process'
import { createRequire } from 'node:module'
import { join } from 'node:path'

const engine = createRequire(import.meta.url).resolve('@sqlite.org/sqlite-wasm/sqlite3.wasm')

const runner = `
import { runnerImport } from 'vite'
const [script, engine] = process.argv.splice(1, 2)
const resolve = { alias: { '@sqlite.org/sqlite-wasm': engine } }
await runnerImport(script, { configFile: false, logLevel: 'error', resolve })
`

/** Runs a TypeScript file of this folder in a process of its own, which a test may kill. */
export function startInOwnProcess(script: string, ...values: string[]): ChildProcess {
  const browserEntry = join(engine, '../index.mjs')
  const path = join(import.meta.dirname, script)
  return spawn(process.execPath, ['--input-type=module', '-e', runner, path, browserEntry, ...values], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
}
