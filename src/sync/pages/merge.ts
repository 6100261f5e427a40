import type { MergeRules } from '../../app/sync-service'
import type { ContractTable } from '../../core/schema/contract'
import type { SqlRow, SqlValue } from '../../platform/sqlite'
import { isJsonObject, isSameJson, parseJsonObject } from '../../shared/json'
import { compareByCodeUnits } from '../../shared/text'

/** A row that this phone and another have both changed. Without `was` both have made it. */
export interface Versions<T> {
  mine: T
  pulled: T
  was: T | undefined
}

const STAMPS = ['created_at', 'updated_at', 'version']

/** Whether two rows say the same, whenever they were written. */
export const sayTheSame = (a: SqlRow, b: SqlRow): boolean =>
  Object.keys({ ...a, ...b }).every(
    column => STAMPS.includes(column) || isSameJson(a[column] ?? null, b[column] ?? null),
  )

/** The side that alone has reached a state from which there is no way back: its row is taken whole. */
export function terminalSide(
  { merge }: ContractTable,
  { mine, pulled }: Versions<SqlRow>,
): SqlRow | undefined {
  const terminal = merge?.terminal
  if (!terminal) return undefined
  const { column, key, values } = terminal
  const stateOf = (row: SqlRow) => (key ? recordOf(row[column])?.[key] : row[column])
  const reached = [mine, pulled].filter(row => values.includes(String(stateOf(row))))
  return reached.length === 1 ? reached[0] : undefined
}

/** The side that alone has something, such as a report: mixed with the other, it would be half of each. */
export function filledSide({ merge }: ContractTable, { mine, pulled }: Versions<SqlRow>): SqlRow | undefined {
  const filled = merge?.filled
  const having = filled ? [mine, pulled].filter(row => row[filled] != null) : []
  return having.length === 1 ? having[0] : undefined
}

/** Of a row that both made under one parent, such as a bill's line: the side whose parent stands. */
export function sideOfParent(
  { merge }: ContractTable,
  { mine, pulled, was }: Versions<SqlRow>,
  keptWhole: ReadonlySet<string>,
): SqlRow | undefined {
  if (was || !merge?.goesWith) return undefined
  return keptWhole.has(String(mine[merge.goesWith])) ? mine : pulled
}

export function mergeRow(table: ContractTable, versions: Versions<SqlRow>, rules: MergeRules): SqlRow {
  const { mine, pulled, was } = versions
  if (!was && table.merge?.firstStands) return pulled
  const mineIsLater = was !== undefined && String(mine.updated_at ?? '') > String(pulled.updated_at ?? '')

  function mergeColumn(column: string): SqlValue {
    // A phone with an older program says nothing of a column that it lacks.
    if (!(column in pulled)) return mine[column]
    const values = { mine: mine[column], pulled: pulled[column], was: was && (was[column] ?? null) }
    if (isSameJson(values.mine, values.pulled) || (!was && column === 'deleted_at')) return values.pulled
    if (column === 'version' && was) return Math.max(Number(values.mine), Number(values.pulled))
    if (table.merge?.lists?.includes(column)) return mergeLists(values)
    const byKey = table.merge?.records?.includes(column) && mergeRecords(values, mineIsLater)
    if (byKey) return byKey
    const standsIn = (value: unknown) => rules.isPlaceholder(table.name, column, value)
    return choose(values, was !== undefined, mineIsLater, standsIn)
  }

  const merged = Object.fromEntries(table.columns.map(({ name }) => [name, mergeColumn(name)]))
  const tellOf = table.merge?.tellOf
  if (!tellOf || mine[tellOf.column] === pulled[tellOf.column]) return merged
  const side = merged[tellOf.column] === mine[tellOf.column] ? mine : pulled
  return { ...merged, ...Object.fromEntries(tellOf.columns.map(name => [name, side[name]])) }
}

/** One value of the two: the only one that changed, else the later. Of a row that both made, the pulled unless empty. */
function choose<V>(
  { mine, pulled, was }: Versions<V>,
  isKnown: boolean,
  mineIsLater: boolean,
  standsIn: (value: V) => boolean = () => false,
): V {
  if (isKnown && isSameJson(mine, was)) return pulled
  if (isKnown && isSameJson(pulled, was)) return mine
  if (!isKnown && (pulled == null || pulled === '')) return mine ?? pulled
  if (mine != null && standsIn(mine) !== standsIn(pulled)) return standsIn(mine) ? pulled : mine
  return mineIsLater ? mine : pulled
}

type JsonRecord = Record<string, unknown>

/** Key by key; nothing where a side holds no record. */
function mergeRecords(texts: Versions<SqlValue>, mineIsLater: boolean): string | undefined {
  const [mine, pulled, was] = [texts.mine, texts.pulled, texts.was].map(recordOf)
  if (!mine || !pulled) return undefined
  const entries = Object.keys({ ...pulled, ...mine }).map(key => [
    key,
    choose({ mine: mine[key], pulled: pulled[key], was: was?.[key] }, texts.was !== undefined, mineIsLater),
  ])
  const merged = Object.fromEntries(entries)
  return isSameJson(merged, pulled) ? String(texts.pulled) : JSON.stringify(merged)
}

function recordOf(text: unknown): JsonRecord | undefined {
  const value = parseJsonObject(text)
  return isJsonObject(value) ? value : undefined
}

/** What either side added stays, what either took away goes. Texts are sorted, entries by their `at`. */
function mergeLists(texts: Versions<SqlValue>): SqlValue {
  const [mine, pulled, was] = [texts.mine, texts.pulled, texts.was].map(listOf)
  const has = (list: unknown[], item: unknown) => list.some(other => isSameJson(other, item))
  const kept = pulled.filter(item => has(mine, item) || !has(was, item))
  const added = mine.filter(item => !has(pulled, item) && !has(was, item))
  const orderOf = (item: unknown) => String((item as { at?: unknown } | null)?.at ?? item)
  const merged = [...kept, ...added].sort((a, b) => compareByCodeUnits(orderOf(a), orderOf(b)))
  if (isSameJson(merged, pulled)) return texts.pulled
  return merged.length > 0 ? JSON.stringify(merged) : null
}

function listOf(text: unknown): unknown[] {
  const value = parseJsonObject(text)
  return Array.isArray(value) ? value : []
}
