/** A row of a read file, each cell as text. */
export interface TabularRow {
  /** Counted from 1 in the file: what messages quote, so that people find the row in their own program. */
  readonly rowNumber: number
  readonly cells: string[]
  /** Columns whose cell was stored as a number, so that its point is a decimal point. */
  readonly numericCells: ReadonlySet<number>
  /** Columns whose cell was stored as a date; the text is then "2024-01-01". */
  readonly dateCells: ReadonlySet<number>
}

/** Shared by all rows without marks: a sheet may hold a million empty ones. */
export const noColumns: ReadonlySet<number> = new Set()
