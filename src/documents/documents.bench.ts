import { bench, describe } from 'vitest'
import { buildExportCsv } from './csv-writer'
import { readTabularFile } from './tabular-file'
import { buildSingleSheetXlsx } from './xlsx-writer'

/** The largest file that an import takes: 5,000 rows of 12 columns under a title row. */
const rows = Array.from({ length: 5001 }, (_, row) =>
  Array.from({ length: 12 }, (_, column) =>
    column % 3 === 0 ? row * 1000 + column : `Warga ${row} & ${column}`,
  ),
)
const xlsx = buildSingleSheetXlsx('Data', rows)
const csv = new TextEncoder().encode(buildExportCsv(rows))

const tasks = {
  'write xlsx': () => buildSingleSheetXlsx('Data', rows),
  'read xlsx': () => readTabularFile(xlsx, 'data.xlsx'),
  'write csv': () => new TextEncoder().encode(buildExportCsv(rows)),
  'read csv': () => readTabularFile(csv, 'data.csv'),
}

describe('5,000 rows of 12 columns', () => {
  for (const [name, task] of Object.entries(tasks)) bench(name, () => void task())
})
