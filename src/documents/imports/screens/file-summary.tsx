import CheckIcon from 'icon:check'
import ErrorIcon from 'icon:error'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { NoticeCard } from '../../../page/rows/notice-card'

interface FileSummaryProps {
  fileName: string
  canSave: boolean
  notes: readonly string[]
  children: string
}

/** Whether a file can be saved, and what else there is to say of it as a whole. */
export const FileSummary = ({ fileName, canSave, notes, children }: FileSummaryProps) => (
  <>
    <NoticeCard tone={canSave ? 'success' : 'error'} title={fileName || 'File'} testId="import-summary">
      {children}
    </NoticeCard>
    {notes.length > 0 && (
      <NoticeCard tone="info">
        {notes.map((note, index) => (
          <div key={index}>{note}</div>
        ))}
      </NoticeCard>
    )}
  </>
)

export const rowsToMendText = (count: number): string =>
  `${count} baris perlu diperbaiki. Perbaiki filenya lalu pilih lagi.`

interface CheckedRow {
  rowNumber: number
  title: string
  phone?: string | null
  problems: readonly string[]
  notes?: readonly string[]
}

export const CheckedRows = ({ rows }: { rows: readonly CheckedRow[] }) =>
  rows.length > 0 && <LongList items={rows} keyOf={({ rowNumber }) => String(rowNumber)} row={checkedRow} />

const checkedRow = ({ rowNumber, title, phone, problems, notes = [] }: CheckedRow) => (
  <ListRow
    icon={problems.length > 0 ? <ErrorIcon /> : <CheckIcon />}
    iconTone={problems.length > 0 ? 'error' : 'success'}
    title={title}
    detail={[phone, asSentences([...problems, ...notes])].filter(Boolean).join(' · ')}
    wholeDetail
    testId={`import-row-${rowNumber}`}
  />
)

/** Some end with a full stop of their own, and some begin with a small letter. */
const asSentences = (texts: readonly string[]): string =>
  texts
    .map(text => text.charAt(0).toUpperCase() + text.slice(1))
    .join('. ')
    .replace(/([.?])\. /g, '$1 ')
