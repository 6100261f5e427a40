import type { AppDatabase } from '../../core/database'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import type { Permission } from '../../shared/labels/access'
import type { AuditEntity } from '../../shared/labels/activity'
import type { TabularRow } from '../tabular-row'

/*
 * The engine of imports knows no customers and no products. Each room that takes rows from a file writes an
 * `Importer`, and the door hands it in.
 */

/** A field, and the titles by which a file's column names it. */
export interface TitledField {
  /** Also its title in templates. */
  readonly key: string
  readonly aliases: readonly string[]
}

/** One field that an importer understands. */
export interface ImportColumn extends TitledField {
  /** What people read where they match columns; by default the key with a capital. */
  readonly label?: string
  /** The titles that other programs give it in their exports. */
  readonly extendedAliases?: readonly string[]
  readonly required?: boolean
  readonly hint: string
  readonly example: string
  readonly note?: string
  /** The template formats it as text, so that 0812 keeps its zero. */
  readonly keepAsText?: boolean
  /** For an officer without this right the field doesn't exist, and a file's column for it earns the warning. */
  readonly needs?: { readonly permission: Permission; readonly warning: string }
}

export type ImportAction = 'create' | 'update' | 'unchanged'

export interface ImportRowResult<Planned = unknown> {
  readonly rowNumber: number
  /** What the row is, for the preview. */
  label: string
  action: ImportAction
  /** Why it can't be stored. One of them keeps the whole file out. */
  readonly errors: string[]
  /** What will be created, changed or ignored. */
  readonly warnings: string[]
  planned?: Planned
}

/** A row as its importer sees it: read it with the functions of `row-readers.ts`, and fill its result. */
export interface ImportRowContext {
  readonly row: TabularRow
  /** The file's column of each field that has one. */
  readonly columnIndex: ReadonlyMap<string, number>
  readonly result: ImportRowResult
}

/** `Run` is what one pass over a file remembers; `Planned` what a row will write. */
export interface Importer<Run = unknown, Planned = unknown> {
  /** Its name in the audit log and in remembered mappings. */
  readonly kind: string
  /** Needed besides "settings.manage". */
  readonly permission: Permission
  readonly entity: AuditEntity
  columns(db: AppDatabase): readonly ImportColumn[]
  /** Reads once what recognises existing records, so that no row has to search for itself. */
  loadExisting(context: ServiceContext): Run
  /** Writes nothing. A row with errors needs no plan. */
  planRow(run: Run, row: ImportRowContext): Planned | undefined
  /** For each row that changes something; answers how many opening balances it wrote. */
  applyRow(run: Run, planned: Planned): number
  finishApply?(run: Run): void
}

/** Templates begin with examples, which people may leave there. */
export const examplesLeftOut = 'Baris contoh dari templat dilewati'

/** What stands on everything that an import brings in as a balance of before. */
export const importOpening = { note: 'Saldo awal impor', refType: 'import_opening' } as const

const isOpenTo = (context: ServiceContext, { needs }: ImportColumn): boolean =>
  !needs || hasPermission(context, needs.permission)

export const importColumnsFor = (context: ServiceContext, importer: Importer): ImportColumn[] =>
  importer.columns(context.db).filter(column => isOpenTo(context, column))

/** The fields that this officer may not import. */
export const withheldImportColumns = (context: ServiceContext, importer: Importer): ImportColumn[] =>
  importer.columns(context.db).filter(column => !isOpenTo(context, column))
