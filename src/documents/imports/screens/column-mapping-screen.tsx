/*
 * Lets a person pair the columns of a file with fields, then hands the finished pairing back
 * through close. The pairing is an array with one place for each file column, holding a field key
 * or null for a column that isn't used. The screen owns it as state, and a card shows its own
 * place and asks for changes through onChange. Checks run again with every render, and the button
 * to continue stays disabled while they have messages.
 */
import ForwardIcon from 'icon:arrow_forward'
import { useState } from 'react'
import type { Answer } from '../../../page/door'
import { SelectField } from '../../../page/fields/select-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Card, Inline } from '../../../page/layout/stacks'
import { Heading, Note, Text } from '../../../page/layout/text'
import { SaveHint } from '../../../page/rows/notice-card'
import { StatusChip } from '../../../page/rows/status-chip'
import type { Close } from '../../../page/stack/stack'
import { type ImportMapping, importFieldLabel, validateImportMapping } from '../../../shared/import-mapping'

export type OpenedImport = Answer<'imports', 'open'>

interface ColumnMappingScreenProps {
  opened: OpenedImport
  initial: ImportMapping
  close: Close<ImportMapping>
}

/** The person says which field each column of the file fills. */
export function ColumnMappingScreen({ opened, initial, close }: ColumnMappingScreenProps) {
  const { label, dataRows, fileNotes, fields, fileColumns } = opened
  // The initial pairing counts only when the screen opens; after that the state here is what
  // matters, and it leaves the screen only through close.
  const [mapping, setMapping] = useState(initial)
  const messages = validateImportMapping(fields, mapping)
  const bottom = (
    <>
      {messages.length > 0 && (
        <SaveHint tone="error">
          {messages.map(message => (
            <div key={message} data-testid={`mapping-error-${message}`}>
              {message}
            </div>
          ))}
        </SaveHint>
      )}
      <MainAction
        icon={<ForwardIcon />}
        disabled={messages.length > 0}
        onClick={() => close(mapping)}
        testId="mapping-continue"
      >
        Lanjut ke pratinjau
      </MainAction>
    </>
  )
  // Columns with neither title nor samples are hidden inside the map instead of being filtered out
  // first. The index therefore stays the place in the file: if column 1 is blank, the card of
  // column 2 still changes place 2 of the mapping.
  return (
    <PageFrame title="Pasangkan kolom" testId="mapping-list" bottom={bottom}>
      <Text>Pilih kolom Lumeka untuk tiap kolom di file Anda. Yang tidak perlu, pilih Tidak dipakai.</Text>
      <Note>
        {label} · {dataRows} baris data
      </Note>
      {fileNotes.map(note => (
        <Note key={note} testId="mapping-header-line">
          {note}
        </Note>
      ))}
      {fileColumns.map(
        ({ title, samples }, index) =>
          (title !== '' || samples.length > 0) && (
            <MappingColumnCard
              key={index}
              opened={opened}
              index={index}
              mapping={mapping}
              onChange={field => setMapping(mapping.map((other, place) => (place === index ? field : other)))}
            />
          ),
      )}
    </PageFrame>
  )
}

interface MappingColumnCardProps {
  opened: OpenedImport
  index: number
  mapping: ImportMapping
  onChange: (field: string | null) => void
}

const LONGEST_SAMPLE = 30

function MappingColumnCard({
  opened: { fields, fileColumns },
  index,
  mapping,
  onChange,
}: MappingColumnCardProps) {
  const { title, samples, match } = fileColumns[index]
  const chosen = fields.find(({ key }) => key === mapping[index])
  const takenBy = fields.find(({ key }) => key === match.takenBy)
  const options = fields.map(field => {
    // A field used elsewhere stays in the list and is only marked. With the mapping ['phone',
    // null], the card of column 1 marks phone as used, but the card of column 0 doesn't, since its
    // own place is left out.
    const isUsed = mapping.some((key, place) => key === field.key && place !== index)
    const label =
      importFieldLabel(field) + (field.required ? ' (wajib)' : '') + (isUsed ? ' · sudah dipakai' : '')
    return { value: field.key, label }
  })
  // A sample of 30 characters is shown whole; one of 34 becomes its first 30 and an ellipsis.
  const shortened = samples.map(text =>
    text.length > LONGEST_SAMPLE ? `${text.slice(0, LONGEST_SAMPLE)}…` : text,
  )
  // The guess chip goes away as soon as another field is chosen. The select works with strings, so
  // an empty value stands for no field and is turned back into null. The notes at the bottom come
  // from the match made on opening, and show only while nothing is chosen.
  return (
    <Card testId={`mapping-col-${index}`}>
      <Inline>
        <Heading size="small">{title || '(kolom tanpa judul)'}</Heading>
        {chosen?.required && <StatusChip tone="info" label="Wajib" />}
        {match.level === 'guess' && chosen?.key === match.field && (
          <StatusChip tone="warning" label="Tebakan, mohon dicek" />
        )}
      </Inline>
      <Note>Contoh isi: {shortened.join(' · ') || '(kosong)'}</Note>
      <SelectField
        label="Kolom Lumeka"
        options={[...options, { value: '', label: 'Tidak dipakai' }]}
        value={chosen?.key ?? ''}
        onChange={key => onChange(key || null)}
        testId={`mapping-pick-${index}`}
      />
      {!chosen && takenBy && (
        <Note>Kolom Lumeka {importFieldLabel(takenBy)} sudah dipasangkan ke kolom lain.</Note>
      )}
      {!chosen && match.level === 'ignored' && (
        <Note>Kolom harga modal diabaikan (butuh akses "Lihat harga modal").</Note>
      )}
    </Card>
  )
}
