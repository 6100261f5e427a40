/*
 * Shows what an import would bring, or the rows to check while it can't be saved. The figures come
 * from the preview, and each change goes up through onWord as a new OwnersWord. The parent has
 * that counted again, and the next preview comes back down as props. Only the places of the rows
 * are remembered here, so that the list doesn't jump in between.
 */
import { useRef } from 'react'
import { FileSummary, rowsToMendText } from '../../../../documents/imports/screens/file-summary'
import type { Answer } from '../../../../page/door'
import { SwitchRow } from '../../../../page/fields/choice-rows'
import { ListRow } from '../../../../page/rows/list-row'
import { LongList } from '../../../../page/rows/long-list'
import { RowGroup } from '../../../../page/rows/row-group'
import { SectionHeader } from '../../../../page/rows/section-header'
import { formatDayMonthShort } from '../../../../shared/dates'
import { formatRupiah } from '../../../../shared/money'
import { periodLabel } from '../../../../shared/periods'
import type { OwnersWord } from '../plan-old-book'
import { askRemainder, remainderTitle } from './remainder-dialog'

export type BookPreview = Answer<'cashbook', 'previewOldBook'>

interface BookContentProps {
  fileName: string
  preview: BookPreview
  word: OwnersWord
  onWord: (word: OwnersWord) => void
}

/** What a file brings, or by how much it is off, with a switch for each row that may be why. */
export function BookContent({ fileName, preview, word, onWord }: BookContentProps) {
  const { canSave, hindrance, entries, saved, openings, months } = preview
  // Until she switches a row, word has no leftOut and the program's own choice is shown. Only
  // undefined falls back to it: an empty list means that she counts every row, and stays empty.
  const { remainder, leftOut = preview.leftOut } = word
  const rows = useSteadyRows(preview.rows, word)
  // With 500,000 in the old book and 450,000 saved, a line of 50,000 accounts for the rest. It
  // stands below the months, and not at 0.
  const notSaved = remainder - saved
  const change = async () => {
    const named = await askRemainder(remainder)
    // Without leftOut, so a new amount undoes her switches and the program tells the rows apart
    // anew.
    if (named !== undefined) onWord({ remainder: named })
  }
  const switchRow = (rowNumber: number, isCounted: boolean) => {
    const others = leftOut.filter(number => number !== rowNumber)
    // Hands on the whole list, as it replaces the program's choice from the first switch on. With
    // 4 and 9 left out, switching 4 on gives [9], and switching 12 off gives [4, 9, 12].
    onWord({ remainder, leftOut: isCounted ? others : [...others, rowNumber] })
  }
  return (
    <>
      <FileSummary fileName={fileName} canSave={canSave} notes={preview.notes}>
        {hindrance ?? (canSave ? `${entries} baris siap disimpan` : rowsToMendText(preview.toMend))}
      </FileSummary>
      {(canSave || rows.length > 0) && (
        <RowGroup>
          <ListRow
            title={remainderTitle}
            detail="Ketuk untuk mengganti"
            amount={formatRupiah(remainder)}
            onClick={change}
            testId="import-remainder"
          />
        </RowGroup>
      )}
      {canSave && (
        <RowGroup testId="import-months">
          {openings.map(({ fundId, name, amount }) => (
            <ListRow key={fundId} title={`Saldo awal ${name}`} amount={formatRupiah(amount)} />
          ))}
          {months.map(({ month, moneyIn, moneyOut, balance }) => (
            <ListRow
              key={month}
              title={periodLabel(month)}
              detail={`Masuk ${formatRupiah(moneyIn)} · keluar ${formatRupiah(moneyOut)}`}
              amount={formatRupiah(balance)}
            />
          ))}
          {notSaved !== 0 && (
            <ListRow title="Baris yang tidak ikut disimpan" amount={formatRupiah(notSaved)} />
          )}
        </RowGroup>
      )}
      {rows.length > 0 && (
        <>
          <SectionHeader title={canSave ? 'Baris yang tidak dihitung' : 'Baris buku lama'} />
          <LongList
            items={rows}
            keyOf={({ rowNumber }) => String(rowNumber)}
            row={({ rowNumber, date, name, moneyIn, moneyOut, problems }) => (
              <SwitchRow
                label={name || `Baris ${rowNumber}`}
                detail={[
                  ...problems,
                  moneyIn > 0 && `masuk ${formatRupiah(moneyIn)}`,
                  moneyOut > 0 && `keluar ${formatRupiah(moneyOut)}`,
                  date && formatDayMonthShort(date),
                  `baris ${rowNumber}`,
                ]
                  .filter(Boolean)
                  .join(' · ')}
                value={!leftOut.includes(rowNumber)}
                onChange={isCounted => switchRow(rowNumber, isCounted)}
                testId={`import-row-${rowNumber}`}
              />
            )}
          />
        </>
      )}
    </>
  )
}

/** Each switch makes other rows likelier. Once she has begun, they stay where they are, or she would tap a wrong one. */
function useSteadyRows(rows: BookPreview['rows'], { leftOut }: OwnersWord) {
  // From row number to place in the list; a ref keeps it between renders without causing one.
  const { current: places } = useRef(new Map<number, number>())
  if (!leftOut) places.clear()
  // Rows already placed keep theirs and new ones go to the end: after 7, 3 a preview with 3, 9, 7
  // is shown as 7, 3, 9.
  for (const { rowNumber } of rows) if (!places.has(rowNumber)) places.set(rowNumber, places.size)
  return [...rows].sort((a, b) => places.get(a.rowNumber)! - places.get(b.rowNumber)!)
}
