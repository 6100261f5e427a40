import { GCProfiler, setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { buildExportCsv } from './csv-writer'
import { readTabularFile } from './tabular-file'
import { buildSingleSheetXlsx } from './xlsx-writer'

const runs = 7

/** Prints what the largest file costs that an import takes: 5,000 rows of 12 columns under a title row. */
export function benchDocuments(): void {
  const rows = Array.from({ length: 5001 }, (_, row) =>
    Array.from({ length: 12 }, (_, column) =>
      column % 3 === 0 ? row * 1000 + column : `Warga ${row} & ${column}`,
    ),
  )
  const writeCsv = () => new TextEncoder().encode(buildExportCsv(rows))
  const writeXlsx = () => buildSingleSheetXlsx('Data', rows)
  const csv = writeCsv()
  const xlsx = writeXlsx()
  const context = { progress: () => {} }

  console.log('Documents of 5,000 rows and 12 columns')
  measure('write csv', writeCsv)
  measure('read csv', () => readTabularFile(context, csv, 'data.csv'))
  measure('write xlsx', writeXlsx)
  measure('read xlsx', () => readTabularFile(context, xlsx, 'data.xlsx'))
}

function measure(name: string, task: () => unknown): void {
  const memory = megabytesOf(task)
  const times = Array.from({ length: runs }, () => {
    const start = performance.now()
    task()
    return performance.now() - start
  }).sort((a, b) => a - b)
  const median = times[(runs - 1) / 2]
  console.log(`  ${name.padEnd(10)} ${median.toFixed(0).padStart(5)} ms, up to ${memory.toFixed(0)} MB`)
}

/** The most memory that a run takes above what was there before, with what waits to be collected. */
function megabytesOf(task: () => unknown): number {
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  const before = usedBytes()
  const profiler = new GCProfiler()
  profiler.start()
  task()
  const after = usedBytes()
  const collections = profiler.stop().statistics
  const peaks = collections.map(
    ({ beforeGC: { heapStatistics } }) => heapStatistics.usedHeapSize + heapStatistics.externalMemory,
  )
  return (Math.max(after, ...peaks) - before) / 1024 / 1024
}

function usedBytes(): number {
  const { heapUsed, external } = process.memoryUsage()
  return heapUsed + external
}
