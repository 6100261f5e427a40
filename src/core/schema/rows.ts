import type { Column, TableSpec } from './columns'
import type { otherEditionTables } from './other-editions'
import type { tables } from './tables'

type Tables = typeof tables & typeof otherEditionTables

export type TableName = keyof Tables

type ColumnsOf<T extends TableName> = Tables[T] extends TableSpec<infer C> ? C : never
type Value<C> = C extends Column<infer V, unknown> ? V : never
type Given<C> = C extends Column<unknown, infer G> ? G : never
type OptionalKeys<C> = { [K in keyof C]: undefined extends Given<C[K]> ? K : never }[keyof C]

/** A row as the database gives it back. */
export type Row<T extends TableName> = { [K in keyof ColumnsOf<T>]: Value<ColumnsOf<T>[K]> }

/** A row as `insertRow` takes it: columns that may be empty or have a default can be left out. */
export type NewRow<T extends TableName> = {
  [K in Exclude<keyof ColumnsOf<T>, OptionalKeys<ColumnsOf<T>>>]: Given<ColumnsOf<T>[K]>
} & { [K in OptionalKeys<ColumnsOf<T>>]?: Given<ColumnsOf<T>[K]> }

/** The tables whose records people change: each change stamps the time and counts the version up. */
export type RevisedTable = {
  [T in TableName]: 'updated_at' | 'version' extends keyof Row<T> ? T : never
}[TableName]
