import { unmarkFormula } from './csv-formulas'
import { noColumns, type TabularRow } from './tabular-row'

const delimiters = [',', ';', '\t']

/**
 * That of the first line which shares it with the next: a title above the table has none, or a comma of its own.
 * Failing that, the first line's.
 */
function detectCsvDelimiter(text: string): string {
  const lines = text.split('\n', 30).filter(line => line.trim() !== '')
  const header = lines.find((line, index) => {
    const delimiter = commonestDelimiter(line)
    return line.includes(delimiter) && (lines[index + 1] ?? line).includes(delimiter)
  })
  return commonestDelimiter(header ?? lines[0] ?? '')
}

/** The comma when it is even. */
function commonestDelimiter(line: string): string {
  const counts = delimiters.map(delimiter => line.split(delimiter).length)
  return delimiters[counts.indexOf(Math.max(...counts))]
}

export function parseCsvRows(text: string): TabularRow[] {
  const source = text.replace(/^\uFEFF/, '')
  const delimiter = detectCsvDelimiter(source)
  const plainText = new RegExp(`[^${delimiter}\\r\\n]+`, 'y')
  const rows: TabularRow[] = []
  let cells: string[] = []
  let field = ''
  let line = 1
  let rowNumber = 1

  const endRow = () => {
    rows.push({
      rowNumber,
      cells: [...cells, field].map(unmarkFormula),
      numericCells: noColumns,
      dateCells: noColumns,
    })
    cells = []
    field = ''
  }

  for (let at = 0; at < source.length; ) {
    const char = source[at]
    if (char === '"' && field === '') {
      const end = closingQuote(source, at + 1)
      const quoted = source.slice(at + 1, end)
      field = quoted.replaceAll('""', '"')
      line += quoted.split('\n').length - 1
      at = end + 1
    } else if (char === delimiter) {
      cells.push(field)
      field = ''
      at++
    } else if (char === '\n' || char === '\r') {
      endRow()
      at += source.startsWith('\r\n', at) ? 2 : 1
      line++
      rowNumber = line
    } else {
      plainText.lastIndex = at
      field += plainText.exec(source)![0]
      at = plainText.lastIndex
    }
  }
  if (field !== '' || cells.length > 0) endRow()
  return rows
}

/** Where the quoted part ends: a doubled quote stands for one in the text. */
function closingQuote(text: string, from: number): number {
  let at = text.indexOf('"', from)
  while (at !== -1 && text[at + 1] === '"') at = text.indexOf('"', at + 2)
  return at === -1 ? text.length : at
}
