/** The refusal of one cell. It ends nothing: a row collects all of its own. */
export class ImportCellError extends Error {}

/** What the parser answers; its refusal goes to the list instead. */
export function collectingCellErrors<Value>(errors: string[], parse: () => Value): Value | undefined {
  try {
    return parse()
  } catch (error) {
    if (!(error instanceof ImportCellError)) throw error
    errors.push(error.message)
    return undefined
  }
}
