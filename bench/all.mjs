/*
 * Every benchmark, one after the other, and at the end one table of their ratios. Times say little from one machine
 * to the next; so each group's first line is its yardstick, measured in the same run.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'

const results = 'node_modules/.bench.json'
const vitest = ['node_modules/vitest/vitest.mjs', 'bench', '--run', '--no-file-parallelism']
execFileSync(process.execPath, [...vitest, '--outputJson', results], { stdio: 'inherit' })
const groups = JSON.parse(readFileSync(results, 'utf8')).files.flatMap(file => file.groups)
const { taps } = await import('./page.mjs')

console.table([...groups.flatMap(linesOfGroup), ...taps.map(lineOfTap)])

function linesOfGroup({ fullName, benchmarks: [yardstick, ...others] }) {
  return others.map(({ name, mean }) => ({
    what: `${fullName.split(' > ').at(-1)}: ${name}`,
    ms: Number(mean.toPrecision(3)),
    times: Number((mean / yardstick.mean).toFixed(2)),
    of: yardstick.name,
  }))
}

function lineOfTap({ thread, step, ms, times, limit }) {
  return { what: `${thread}: ${step}`, ms, times, of: 'a bare page', limit }
}
