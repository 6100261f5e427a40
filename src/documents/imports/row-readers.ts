import { withoutHiddenMarks } from '../../shared/text'
import type { TabularRow } from '../tabular-row'
import { collectingCellErrors } from './cell-error'
import type { ImportRowContext } from './importer'
import { parseImportMoney } from './number-cells'
import { checkImportText, parseImportDate } from './text-cells'

/** A row whose cells are found by their fields. */
export type FieldRow = Pick<ImportRowContext, 'row' | 'columnIndex'>

export const rowCellText = (row: TabularRow, column: number): string => row.cells[column] ?? ''

/** Empty also when the file has no column for the field. */
export const importCellText = ({ row, columnIndex }: FieldRow, key: string): string =>
  withoutHiddenMarks(rowCellText(row, columnIndex.get(key) ?? -1)).trim()

export const importCellHasValue = (row: FieldRow, key: string): boolean => importCellText(row, key) !== ''

export const cellIsNumeric = ({ row, columnIndex }: FieldRow, key: string): boolean =>
  row.numericCells.has(columnIndex.get(key) ?? -1)

const fieldName = (key: string): string => key.replaceAll('_', ' ')

/** None for an empty cell, and for one that the parser refuses: that becomes an error of the row. */
export function readImportCell<Value>(
  row: ImportRowContext,
  key: string,
  parse: (text: string, label: string, numeric: boolean) => Value,
): Value | undefined {
  const text = importCellText(row, key)
  if (text === '') return undefined
  return collectingCellErrors(row.result.errors, () => parse(text, fieldName(key), cellIsNumeric(row, key)))
}

export const readTextCell = (row: ImportRowContext, key: string, longest: number, singleLine = true) =>
  readImportCell(row, key, (text, label) => checkImportText(text, label, longest, singleLine))

export const readMoneyCell = (row: ImportRowContext, key: string) =>
  readImportCell(row, key, parseImportMoney)

export const readDateCell = (row: ImportRowContext, key: string) => readImportCell(row, key, parseImportDate)

/** An empty cell is an error of the row: "nama wajib diisi". */
export function requireImportCell(row: ImportRowContext, key: string): void {
  if (!importCellHasValue(row, key)) row.result.errors.push(`${fieldName(key)} wajib diisi`)
}

/** What may stand in a file only once belongs to its first row; answers whether this is that one. */
export function claimInFileKey(
  { result }: ImportRowContext,
  firstRows: Map<string, number>,
  key: string,
  description: string,
): boolean {
  const first = firstRows.get(key)
  if (first === undefined) firstRows.set(key, result.rowNumber)
  else result.errors.push(`${description} sama dengan baris ${first}`)
  return first === undefined
}
