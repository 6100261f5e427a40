import type { SqlValue } from '../../platform/sqlite'
import type { Column, Columns, TableOptions, TableSpec } from './columns'
import type { TableName } from './rows'
import { sharedSettingKeys, tables } from './tables'

/**
 * Every form that the tables have had, the oldest first. Books get new columns and indexes only when the version
 * is another, so a test refuses a change of the tables until its fingerprint has been added here.
 */
export const schemaHistory = ['first_books', 'e5caa52c', '6e2ca95d', 'af05d229', 'acc1b0aa']

/** Compared as text with the version stored in a database: the number in front sorts them by age. */
const schemaVersion = `${String(schemaHistory.length).padStart(4, '0')}_${schemaHistory[schemaHistory.length - 1]}`

export interface ContractColumn {
  name: string
  type: 'TEXT' | 'INTEGER'
  notNull: boolean
  default?: string
  /** The column's place in the primary key, from 1; 0 when it has none. */
  key: number
}

/** One table of the schema: its statements are written when somebody asks for them. */
export interface ContractTable {
  readonly name: TableName
  readonly synced: boolean
  readonly syncKey: string
  readonly columns: readonly ContractColumn[]
  readonly ddl: string
  readonly indexes: readonly string[]
  readonly triggers: readonly string[]
  readonly merge?: TableOptions['merge']
  readonly syncFilter?: TableOptions['syncFilter']
}

export interface EditionContract {
  readonly app: string
  readonly version: string
  readonly tables: readonly ContractTable[]
  readonly sharedSettingKeys: readonly string[]
}

export const editionContract: EditionContract = {
  app: 'vivov',
  version: schemaVersion,
  tables: Object.entries(tables).map(([name, spec]) => contractTable(name as TableName, spec)),
  sharedSettingKeys,
}

const tablesByName = new Map<string, ContractTable>(editionContract.tables.map(table => [table.name, table]))

/** The tables that travel between the devices of a group. */
export const contractTables = (contract: EditionContract): ContractTable[] =>
  contract.tables.filter(table => table.synced)

export const contractHasTable = (contract: EditionContract, name: string): boolean =>
  contract.tables.some(table => table.name === name)

/**
 * What a row from elsewhere may bring into a table: only the columns that the schema lists, so that no
 * name from outside ever reaches a statement.
 */
export function contractRow(tableName: string, values: Record<string, unknown>): Record<string, SqlValue> {
  const table = tablesByName.get(tableName)
  if (!table) throw new RangeError(`tabel tidak dikenal: ${tableName}`)
  const row: Record<string, SqlValue> = {}
  for (const { name } of table.columns) {
    const value = Object.hasOwn(values, name) ? values[name] : undefined
    if (value === undefined) continue
    if (typeof value === 'boolean') row[name] = value ? 1 : 0
    else if (value === null || typeof value === 'string' || typeof value === 'number') row[name] = value
    else row[name] = JSON.stringify(value)
  }
  return row
}

export function contractTable(name: TableName, spec: TableSpec<Columns>): ContractTable {
  const columns = Object.entries(spec.columns).map(([column, rest]) => ({ name: column, ...rest }))
  const syncKey = spec.syncKey ?? 'id'
  return {
    name,
    synced: spec.synced,
    syncKey,
    columns,
    merge: spec.merge,
    syncFilter: spec.syncFilter,
    get ddl() {
      return tableStatement(name, columns)
    },
    get indexes() {
      return Object.entries(spec.indexes ?? {}).map(([index, on]) => indexStatement(name, index, on))
    },
    get triggers() {
      return spec.synced ? outboxTriggers(name, syncKey, spec.syncFilter) : []
    },
  }
}

function tableStatement(name: string, columns: ContractColumn[]): string {
  const keys = columns.filter(column => column.key > 0).sort((a, b) => a.key - b.key)
  const lines = columns.map(column => `\`${column.name}\` ${columnDefinition(column, keys.length === 1)}`)
  if (keys.length > 1) lines.push(`PRIMARY KEY (${keys.map(key => `\`${key.name}\``).join(', ')})`)
  return `CREATE TABLE \`${name}\` (${lines.join(', ')})`
}

function columnDefinition(column: Column<unknown, unknown>, onlyKey: boolean): string {
  const parts: string[] = [column.type]
  if (column.key > 0 && onlyKey) parts.push('PRIMARY KEY')
  if (column.key > 0 && column.type === 'INTEGER') parts.push('AUTOINCREMENT')
  if (column.default !== undefined) parts.push(`DEFAULT ${column.default}`)
  if (column.notNull) parts.push('NOT NULL')
  return parts.join(' ')
}

/** An index is written as "(a, b)" or "unique (a, b)", and "(a) WHERE b IS NULL" when it has only some rows. */
function indexStatement(table: string, index: string, on: string): string {
  const kind = on.startsWith('unique ') ? 'UNIQUE INDEX' : 'INDEX'
  const [columns, rows] = on.replace('unique ', '').split(' WHERE ')
  const quoted = columns.replace(/\w+/g, column => `\`${column}\``)
  return `CREATE ${kind} \`${index}\` ON \`${table}\` ${quoted}${rows ? ` WHERE ${rows}` : ''}`
}

/** Changes are noted for the other devices, except those that came from them. */
const WHILE_SYNCING =
  "COALESCE((SELECT value FROM sync_flags WHERE key='applying'),'0') <> '1' " +
  "AND COALESCE((SELECT value FROM sync_flags WHERE key='enabled'),'0') = '1'"

function outboxTriggers(table: string, syncKey: string, filter: TableOptions['syncFilter']): string[] {
  const shared = (row: 'OLD' | 'NEW') =>
    filter && `${row}."${filter.column}" IN (${filter.values.map(value => `'${value}'`).join(', ')})`
  const note = (row: 'OLD' | 'NEW', op: 'DELETE' | 'UPSERT', ...conditions: (string | undefined)[]) => {
    const where = conditions.filter(Boolean).join(' AND ')
    return (
      'INSERT INTO sync_outbox (table_name, row_id, op, at) ' +
      `SELECT '${table}', ${row}."${syncKey}", '${op}', strftime('%Y-%m-%dT%H:%M:%fZ','now')` +
      `${where ? ` WHERE ${where}` : ''};`
    )
  }
  const trigger = (suffix: string, event: string, when: (string | undefined)[], ...body: string[]) =>
    `CREATE TRIGGER sync_${table}_${suffix} AFTER ${event} ON "${table}" ` +
    `WHEN ${when.filter(Boolean).join(' AND ')} BEGIN ${body.join(' ')} END`
  const keyChanged = `OLD."${syncKey}" IS NOT NEW."${syncKey}"`
  return [
    trigger('ad', 'DELETE', [WHILE_SYNCING, shared('OLD')], note('OLD', 'DELETE')),
    trigger('ai', 'INSERT', [WHILE_SYNCING, shared('NEW')], note('NEW', 'UPSERT')),
    trigger(
      'au',
      'UPDATE',
      [WHILE_SYNCING],
      note('OLD', 'DELETE', keyChanged, shared('OLD')),
      note('NEW', 'UPSERT', shared('NEW')),
    ),
  ]
}
