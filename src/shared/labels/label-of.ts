interface Labelled {
  readonly code: string
  readonly label: string
}

/** The label of a code; codes that the table lacks (written by another version) show as they are. */
export function labelOf(table: readonly Labelled[], code: string, unknown = code): string {
  return table.find(entry => entry.code === code)?.label ?? unknown
}
