/*
 * Shows what an import would do with the rows of a file, as a list that chips narrow to wrong
 * rows, rows to be saved or all. The chosen filter is the only state here; it picks one of the
 * lists in the preview's answer, and that list's rows are drawn one by one with their errors and
 * warnings.
 */
import { useState } from 'react'
import type { Answer } from '../../../page/door'
import { ChipLine, ChoiceChipRow } from '../../../page/fields/choice-chips'
import { Note } from '../../../page/layout/text'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import styles from './preview-rows.module.css'

export type ImportPreview = Answer<'imports', 'preview'>

type Lists = ImportPreview['lists']

type ImportPreviewFilter = keyof Lists

/**
 * The values are the keys of the lists, and the chips stand in this order.
 */
const filters = [
  { value: 'problems', label: 'Baris salah' },
  { value: 'changes', label: 'Akan disimpan' },
  { value: 'all', label: 'Semua' },
] as const

const importRowActionLabel = { create: 'Baru', update: 'Diperbarui', unchanged: 'Tidak berubah' }

/** Opens on the wrong rows, where there are any. */
export function PreviewRows({ lists }: { lists: Lists }) {
  // The lists decide the filter only at the first render. If other lists arrive while the
  // component stays mounted, the person's choice is kept.
  const [filter, setFilter] = useState<ImportPreviewFilter>(lists.problems.count > 0 ? 'problems' : 'changes')
  // `count` can be larger than the number of rows that came along: with a count of 250 and 200
  // rows, the note under the list speaks of 50 more.
  const { count, rows } = lists[filter]
  return (
    <>
      <ChipLine>
        <ChoiceChipRow
          options={filters.map(({ value, label }) => ({ value, label: `${label} (${lists[value].count})` }))}
          value={filter}
          onChange={setFilter}
          testId="import-filter"
        />
      </ChipLine>
      {count === 0 ? (
        <EmptyStateText
          text={filter === 'problems' ? 'Tidak ada baris yang salah.' : 'Tidak ada baris di sini.'}
        />
      ) : (
        <LongList items={rows} keyOf={({ rowNumber }) => String(rowNumber)} row={buildImportResultItem} />
      )}
      {count > rows.length && <Note centered>… dan {count - rows.length} baris lainnya</Note>}
    </>
  )
}

function buildImportResultItem({
  rowNumber,
  label,
  action,
  errorLines,
  warnings,
}: Lists['all']['rows'][number]) {
  const isWrong = errorLines.length > 0
  return (
    <ListRow
      leading={
        <span className={styles.number} data-wrong={isWrong}>
          Baris
          <br />
          {rowNumber}
        </span>
      }
      title={label || '(tanpa nama)'}
      testId={`import-row-${rowNumber}`}
    >
      <span className={styles.lines}>
        <strong data-wrong={isWrong}>{isWrong ? 'Salah' : importRowActionLabel[action]}</strong>
        {[...errorLines, ...warnings].map((line, index) => (
          <span key={index} data-wrong={index < errorLines.length}>
            {line}
          </span>
        ))}
      </span>
    </ListRow>
  )
}
