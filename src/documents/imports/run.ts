/*
 * Turns the rows of a table into a plan and, when asked, stores that plan in one transaction. The
 * dry run and the saving share planRun, which checks rights, matches titles to fields, leaves out
 * example rows and lets the importer judge the remaining rows against data it loaded once. What is
 * wrong with a row is gathered in that row's result, while a fault of the whole file is thrown.
 * Saving refuses a plan that has even one row error, so writing starts only from a plan without
 * them.
 */
import { insertAuditLog } from '../../core/audit-log'
import { inTransaction } from '../../core/database'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { AppError } from '../../shared/errors'
import { newFileError } from '../file-error'
import type { ImportTable } from '../tabular-file'
import {
  examplesLeftOut,
  type ImportAction,
  type Importer,
  type ImportRowResult,
  importColumnsFor,
  withheldImportColumns,
} from './importer'
import { importCellText } from './row-readers'
import { fieldOfTitle, indexTitles } from './titles'

/**
 * With 450 rows, planning reports at 0, 200 and 400, and once more at 450 when it is done.
 */
const ROWS_PER_REPORT = 200

export interface ImportPlan<Planned = unknown> {
  readonly rows: ImportRowResult<Planned>[]
  /** About the file as a whole. */
  readonly warnings: string[]
}

export interface ImportOutcome {
  total: number
  created: number
  updated: number
  unchanged: number
  openingBalances: number
}

/** What saving would do with each row. Writes nothing. */
export const planImport = <Run, Planned>(
  context: ServiceContext,
  importer: Importer<Run, Planned>,
  table: ImportTable,
): ImportPlan<Planned> => planRun(context, importer, table).plan

/** All rows or none. It plans again: what is stored now decides, not what the preview saw. */
export function applyImport<Run, Planned>(
  context: ServiceContext,
  importer: Importer<Run, Planned>,
  table: ImportTable,
): ImportOutcome {
  const { db, user } = context
  return inTransaction(db, () => {
    // Planning stays silent here, so the progress a person sees while saving counts written rows
    // only. The run that planned the rows is also the one handed to applyRow and finishApply.
    const { run, plan } = planRun({ ...context, progress: () => {} }, importer, table)
    requireNoErrors(plan)
    let openingBalances = 0
    for (const [index, { rowNumber, action, planned }] of plan.rows.entries()) {
      context.progress(index, plan.rows.length)
      // planRun withholds the planned value only from rows with errors, and requireNoErrors has
      // thrown for those, hence the assertion. Unchanged rows are not written at all.
      if (action !== 'unchanged') openingBalances += inRow(rowNumber, () => importer.applyRow(run, planned!))
    }
    importer.finishApply?.(run)
    const outcome = { ...countRowsByAction(plan), openingBalances }
    // Logged inside the transaction, so the entry shares the fate of the rows it tells of.
    insertAuditLog(db, user.id, 'IMPORT', importer.entity, {
      after: { kind: importer.kind, format: table.sourceKind, ...outcome },
    })
    return outcome
  })
}

export const rowsWithErrors = ({ rows }: ImportPlan): ImportRowResult[] =>
  rows.filter(({ errors }) => errors.length > 0)

export const rowErrorLines = ({ rowNumber, errors }: ImportRowResult): string[] =>
  errors.map(error => `Baris ${rowNumber}: ${error}`)

/** A row with errors counts in the total alone. */
export function countRowsByAction({ rows }: ImportPlan) {
  // A result starts out as 'create', so without the test for errors a broken row could count as
  // new. Of 10 rows, 2 of them wrong, 5 new and 3 unchanged, the total is 10 and created is 5.
  const count = (wanted: ImportAction) =>
    rows.filter(({ action, errors }) => action === wanted && errors.length === 0).length
  return {
    total: rows.length,
    created: count('create'),
    updated: count('update'),
    unchanged: count('unchanged'),
  }
}

export function requireImportRights(context: ServiceContext, importer: Importer): void {
  requirePermission(context, 'settings.manage')
  requirePermission(context, importer.permission)
}

function planRun<Run, Planned>(
  context: ServiceContext,
  importer: Importer<Run, Planned>,
  table: ImportTable,
) {
  requireImportRights(context, importer)
  const { columnIndex, warnings } = buildColumnIndex(context, importer, table.headers)
  const columns = importColumnsFor(context, importer)
  // A row is an example only if the cell of every column, optional ones too, equals the example
  // text. One changed cell makes it data. A column that the file lacks reads as empty.
  const dataRows = table.rows.filter(
    row => !columns.every(({ key, example }) => importCellText({ row, columnIndex }, key) === example),
  )
  if (dataRows.length < table.rows.length) warnings.push(examplesLeftOut)
  const total = dataRows.length
  if (total === 0) throw newFileError('File hanya berisi baris judul — belum ada data untuk diimpor')
  const run = importer.loadExisting(context)
  const rows = dataRows.map((row, index) => {
    if (index % ROWS_PER_REPORT === 0) context.progress(index, total)
    const { rowNumber } = row
    const result: ImportRowResult<Planned> = {
      rowNumber,
      label: '',
      action: 'create',
      errors: [],
      warnings: [],
    }
    // The importer reports by changing the result it is given; only its planned value comes back
    // as a return value.
    const planned = importer.planRow(run, { row, columnIndex, result })
    if (result.errors.length === 0) result.planned = planned
    return result
  })
  context.progress(total, total)
  return { run, plan: { rows, warnings } }
}

function buildColumnIndex(context: ServiceContext, importer: Importer, titles: readonly string[]) {
  const columns = importColumnsFor(context, importer)
  const { columnIndex, unusedTitles } = indexTitles(titles, columns)
  const missing = columns.filter(({ key, required }) => required && !columnIndex.has(key))
  if (missing.length > 0) {
    const keys = missing.map(({ key }) => `"${key}"`).join(', ')
    throw newFileError(
      `Kolom wajib ${keys} tidak ada di baris judul (baris 1). Pakai judul kolom dari templat (tombol Unduh templat)`,
    )
  }
  const withheld = withheldImportColumns(context, importer)
  // A leftover title that still names a usable field lost to an earlier column. One that names a
  // withheld column gets that column's own warning, and the rest are unknown.
  const warnings = unusedTitles.map(title =>
    fieldOfTitle(title, columns)
      ? `Kolom "${title}" muncul dua kali; yang dipakai kolom pertama`
      : (fieldOfTitle(title, withheld)?.needs?.warning ?? `Kolom "${title}" tidak dikenal dan diabaikan`),
  )
  return { columnIndex, warnings }
}

function requireNoErrors(plan: ImportPlan): void {
  const wrong = rowsWithErrors(plan)
  if (wrong.length === 0) return
  // The limit is on errors, not rows: one row with four errors fills all three places, while the
  // number in the message still counts rows.
  const lines = wrong.flatMap(rowErrorLines).slice(0, 3)
  throw newFileError(`Ada ${wrong.length} baris yang salah, tidak ada yang disimpan. ${lines.join('; ')}`)
}

/** A refusal says which row it was. */
function inRow<Result>(rowNumber: number, write: () => Result): Result {
  try {
    return write()
  } catch (error) {
    // Only an AppError gets the row number, keeping its code and detail; anything else passes
    // through as it was.
    if (!(error instanceof AppError)) throw error
    const message = `Baris ${rowNumber}: ${error.message}. Tidak ada yang disimpan`
    throw new AppError(error.code, message, error.detail)
  }
}
