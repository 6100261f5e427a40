import CheckIcon from 'icon:check'
import ErrorIcon from 'icon:error'
import SkippedIcon from 'icon:remove'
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
  /** Nothing of it is saved. */
  isSkipped?: boolean
}

export const CheckedRows = ({ rows }: { rows: readonly CheckedRow[] }) =>
  rows.length > 0 && <LongList items={rows} keyOf={({ rowNumber }) => String(rowNumber)} row={checkedRow} />

const checkedRow = ({ rowNumber, title, phone, problems, notes = [], isSkipped }: CheckedRow) => (
  <ListRow
    {...lineSign(problems.length > 0, isSkipped)}
    title={title}
    detail={[phone, asSentences([...problems, ...notes])].filter(Boolean).join(' · ')}
    wholeDetail
    testId={`import-row-${rowNumber}`}
  />
)

/** What becomes of a line of a list: it needs a look, it is left out, or it is saved. */
export function lineSign(isWrong: boolean, isSkipped = false) {
  if (isWrong) return { icon: <ErrorIcon />, iconTone: 'error' } as const
  if (isSkipped) return { icon: <SkippedIcon />, iconTone: 'neutral', titleTone: 'muted' } as const
  return { icon: <CheckIcon />, iconTone: 'success' } as const
}

/** Some end with a full stop of their own, and some begin with a small letter. */
export const asSentences = (texts: readonly string[]): string =>
  texts
    .map(text => text.charAt(0).toUpperCase() + text.slice(1))
    .join('. ')
    .replace(/([.?])\. /g, '$1 ')
