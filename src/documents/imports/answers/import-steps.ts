/*
 * Answers each screen of an import, from the picked file to the saved rows. A step gets the file
 * and the choice made so far, opens a new session and works out what it needs from there. Preview
 * and error file both go through the same plan, while saving applies the mapped table inside a
 * transaction. Since nothing is carried over, the caller must pass the same file and choice each
 * time.
 */
import { inTransaction } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import type { ImportMapping } from '../../../shared/import-mapping'
import { xlsxFile } from '../../named-file'
import type { ImportTable } from '../../tabular-file'
import type { ImportRowResult } from '../importer'
import { loadSavedImportMapping, recordMigrationStep, saveImportMapping } from '../memory'
import {
  applyImport,
  countRowsByAction,
  planImport,
  requireImportRights,
  rowErrorLines,
  rowsWithErrors,
} from '../run'
import {
  applyImportMapping,
  defaultImportMapping,
  importNeedsMapping,
  importSampleValues,
  openImportSession,
} from '../session'
import { leftOutNotes } from '../titles'
import { buildImportErrorWorkbook } from '../workbooks'
import { columnsOfPurpose, type ImportPurpose, importKindLabel, importPurposes } from './offered-imports'

/*
 * The way of a picked file: open it, match its columns, look at the preview, save. Each step starts from the file
 * again, so that the worker keeps nothing of an import that was left.
 */

export interface ImportChoice {
  purpose: ImportPurpose
  mapping: ImportMapping
}

/**
 * Caps the rows sent to the screen for each list, not the rows imported.
 */
const MOST_LISTED_ROWS = 500

/**
 * Every step here comes through this function, so the importer's permission is checked each time
 * and before the file is opened.
 */
function sessionOf(context: ServiceContext, file: ImportTable, purpose: ImportPurpose) {
  const { importer } = importPurposes[purpose]
  requireImportRights(context, importer)
  return openImportSession(context, importer, file, columnsOfPurpose(context, purpose))
}

function planOf(context: ServiceContext, file: ImportTable, { purpose, mapping }: ImportChoice) {
  const session = sessionOf(context, file, purpose)
  const plan = planImport(context, importPurposes[purpose].importer, applyImportMapping(session, mapping))
  // Returns the session's table, not the mapped one, for the error file to be built from.
  return { table: session.table, plan }
}

/** The file's columns with the mapping to start from: the remembered one, else the program's own. */
export function openImportFile(context: ServiceContext, file: ImportTable, purpose: ImportPurpose) {
  const session = sessionOf(context, file, purpose)
  const { table, columns, matches } = session
  // Undefined when no mapping is remembered for this session. Then the default is offered, and the
  // session decides whether the person has to match columns by hand.
  const saved = loadSavedImportMapping(context.db, session)
  return {
    label: importPurposes[purpose].label,
    kindLabel: importKindLabel(purpose),
    dataRows: table.rows.length,
    fileNotes: leftOutNotes(table),
    fields: columns,
    fileColumns: table.headers.map((title, index) => ({
      title,
      samples: importSampleValues(session, index),
      match: matches[index],
    })),
    mapping: saved ?? defaultImportMapping(session),
    isRemembered: saved !== undefined,
    needsMapping: !saved && importNeedsMapping(session),
  }
}

export const rememberImportMapping = (
  context: ServiceContext,
  file: ImportTable,
  choice: ImportChoice,
): void => saveImportMapping(context.db, sessionOf(context, file, choice.purpose), choice.mapping)

/** What saving would do, with the first rows of each filter. */
export function previewImport(context: ServiceContext, file: ImportTable, choice: ImportChoice) {
  const { plan } = planOf(context, file, choice)
  // A row with errors belongs to the problems, whatever its action says, and an unchanged row
  // appears only in the full list.
  const changes = plan.rows.filter(({ errors, action }) => errors.length === 0 && action !== 'unchanged')
  return {
    ...countRowsByAction(plan),
    warnings: plan.warnings,
    lists: { problems: listed(rowsWithErrors(plan)), changes: listed(changes), all: listed(plan.rows) },
  }
}

/**
 * The count is taken before the cut: of 1200 rows the screen gets 500, together with the number
 * 1200.
 */
const listed = (rows: readonly ImportRowResult[]) => ({
  count: rows.length,
  rows: rows.slice(0, MOST_LISTED_ROWS).map(result => {
    const { rowNumber, label, action, warnings } = result
    return { rowNumber, label, action, warnings, errorLines: rowErrorLines(result) }
  }),
})

export function wrongRowsFile(context: ServiceContext, file: ImportTable, choice: ImportChoice) {
  const { table, plan } = planOf(context, file, choice)
  return xlsxFile(`baris-salah-${importPurposes[choice.purpose].slug}`, buildImportErrorWorkbook(table, plan))
}

export function saveImport(
  context: ServiceContext,
  file: ImportTable,
  { purpose, mapping }: ImportChoice,
  isMigrationStep: boolean,
) {
  // Rights and mapping come before the transaction, so a refusal here never opens one.
  const table = applyImportMapping(sessionOf(context, file, purpose), mapping)
  // The rows and the migration step are kept or rolled back together, so a failed import can't
  // leave its step marked as done.
  return inTransaction(context.db, () => {
    const outcome = applyImport(context, importPurposes[purpose].importer, table)
    // Recorded by purpose, so receivables count as a step of their own although they share the
    // customers' importer.
    if (isMigrationStep) recordMigrationStep(context.db, purpose, outcome.total)
    return outcome
  })
}
