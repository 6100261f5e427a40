/*
 * Times writing and reading the same table as CSV and as XLSX, with a memory figure in each title.
 * The table and both encoded files are made once, up front.
 */
import { bench, describe } from 'vitest'
import { megabytesOf } from '../testing/memory'
import { buildExportCsv } from './csv-writer'
import { readTabularFile } from './tabular-file'
import { buildSingleSheetXlsx } from './xlsx-writer'

// The largest file that an import takes. Each line also names the most memory that one run takes.

const rows = Array.from({ length: 5001 }, (_, row) =>
  Array.from({ length: 12 }, (_, column) =>
    column % 3 === 0 ? row * 1000 + column : `Warga ${row} & ${column}`,
  ),
)
/**
 * Built outside the tasks, so that the reading tasks don't time the writing as well.
 */
const xlsx = buildSingleSheetXlsx('Data', rows)
const csv = new TextEncoder().encode(buildExportCsv(rows))
const context = { progress: () => {} }

const tasks = {
  'write csv': () => new TextEncoder().encode(buildExportCsv(rows)),
  'read csv': () => readTabularFile(context, csv, 'data.csv'),
  'write xlsx': () => buildSingleSheetXlsx('Data', rows),
  'read xlsx': () => readTabularFile(context, xlsx, 'data.xlsx'),
}

describe('5,000 rows of 12 columns', () => {
  for (const [name, task] of Object.entries(tasks)) {
    // The title needs its figure when the bench is registered, so megabytesOf gets the task before
    // any timing starts.
    bench(`${name}, ${megabytesOf(task).toFixed(0)} MB`, () => void task())
  }
})
