/** The kinds of columns from which the tables are written; rows take their types from them. */
export interface Column<Value, Given> {
  type: 'TEXT' | 'INTEGER'
  notNull: boolean
  /** The default as SQL text. */
  default?: string
  /** The column's place in the primary key, from 1; 0 when it has none. */
  key: number
  /** Never set: they carry what the column reads as, and what an insert may give. */
  value?: Value
  given?: Given
}

type Text = Column<string, string>
/** Flags are kept as 1 and 0 and may be written as booleans. */
type Int = Column<number, number | boolean>
type Maybe<C> = C extends Column<infer V, infer G> ? Column<V | null, G | null | undefined> : never
type WithDefault<C> = C extends Column<infer V, infer G> ? Column<V, G | undefined> : never

export const text: Text = { type: 'TEXT', notNull: true, key: 0 }
export const int: Int = { type: 'INTEGER', notNull: true, key: 0 }
export const textOrNull: Maybe<Text> = { type: 'TEXT', notNull: false, key: 0 }
export const intOrNull: Maybe<Int> = { type: 'INTEGER', notNull: false, key: 0 }

export const textOr = (value: string): WithDefault<Text> => ({
  ...text,
  default: `'${value.replaceAll("'", "''")}'`,
})

export const intOr = (value: number | boolean): WithDefault<Int> => ({ ...int, default: String(value) })

export const key = <C extends Text | Int>(column: C, place = 1): C => ({ ...column, key: place })

/** A running number that the database gives: never reused, so the order of rows is the order of events. */
export const runningNumber: WithDefault<Int> = { ...int, key: 1 }

export type Columns = Record<string, Column<unknown, unknown>>

export interface TableOptions {
  indexes?: Record<string, string>
  /** The column that identifies a row on every device; "id" unless said otherwise. */
  syncKey?: string
  /** Only rows whose column has one of these values travel to other devices. */
  syncFilter?: { column: string; values: readonly string[] }
  /** How the sync engine merges a row that two devices changed, beyond going column by column. */
  merge?: {
    /**
     * States from which there is no way back: where only one side has reached one, its row is taken whole. With `key`
     * the state lies within the column's JSON object.
     */
    terminal?: { column: string; key?: string; values: readonly string[] }
    /** A row in which only one side has filled this column is taken whole from that side. */
    filled?: string
    /** Columns with a JSON object, merged key by key. */
    records?: readonly string[]
    /** Columns with a JSON list, which keeps what either side added. */
    lists?: readonly string[]
    /** Columns that tell of whom another one names: they are of the side from which that one comes. */
    tellOf?: { column: string; columns: readonly string[] }
    /** The column that names the parent: a row that both made is that of the side whose parent stands. */
    goesWith?: string
    /** Money is never mixed: of a row that both made, the version that reached the server first stands whole. */
    firstStands?: true
  }
}

export interface TableSpec<C extends Columns> extends TableOptions {
  synced: boolean
  columns: C
}

export const synced = <C extends Columns>(columns: C, options: TableOptions = {}): TableSpec<C> => ({
  synced: true,
  columns,
  ...options,
})

export const local = <C extends Columns>(columns: C, options: TableOptions = {}): TableSpec<C> => ({
  synced: false,
  columns,
  ...options,
})
