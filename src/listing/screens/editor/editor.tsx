import CloseIcon from 'icon:close'
import type { ReactNode } from 'react'
import { IconButton } from '../../../page/buttons/button'
import type { Answer } from '../../../page/door'
import type { useForm } from '../../../page/fields/form'
import { Stack } from '../../../page/layout/stacks'
import { Heading, Note } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import type { ProfileForm } from '../../editor-form'
import type { ProfileField } from '../../validation'

/** What is stored, as it is now. */
export type PublicProfileEditorSeed = Answer<'listing', 'editor'>

/** What is being typed, with the faults of the last attempt to save it. */
export type PublicProfileEditorState = ReturnType<typeof useForm<ProfileForm, ProfileField>>

export interface EditorProps {
  editor: PublicProfileEditorState
  seed: PublicProfileEditorSeed
}

/** "Cipadung, Cibiru, Kota Bandung, Jawa Barat" */
export const serviceLocationSummary = ({ subarea, area, city, region }: ProfileForm): string =>
  [subarea, area, city, region].flatMap(level => level?.name || []).join(', ')

/** The faults of what is no text field. Like a field they take the focus, and so come into view. */
export const FieldErrorLines = ({
  editor,
  of,
}: {
  editor: PublicProfileEditorState
  of: readonly ProfileField[]
}) =>
  of.map(
    field =>
      editor.faults[field] && (
        <div key={field} role="alert" aria-invalid tabIndex={-1}>
          <Note tone="error" testId={`pp-error-${field}`}>
            {editor.faults[field]}
          </Note>
        </div>
      ),
  )

/** What stands above a list of choices. */
export const ListHeading = ({ title, children: hint }: { title: string; children: ReactNode }) => (
  <Stack gap="none">
    <Heading size="small" level={3}>
      {title}
    </Heading>
    <Note>{hint}</Note>
  </Stack>
)

interface ChosenRowsProps {
  value: readonly string[]
  onChange: (value: readonly string[]) => void
  labelOf: (key: string) => string
  /** Each row carries it with "-" and its key. */
  testId: string
}

/** What was picked elsewhere, each with a button to take it out again. */
export const ChosenRows = ({ value, onChange, labelOf, testId }: ChosenRowsProps) =>
  value.length > 0 && (
    <RowGroup>
      {value.map(key => (
        <ListRow
          key={key}
          title={labelOf(key)}
          action={<RemoveButton onClick={() => onChange(without(value, key))} />}
          testId={`${testId}-${key}`}
        />
      ))}
    </RowGroup>
  )

export const RemoveButton = ({ label = 'Hapus', onClick }: { label?: string; onClick: () => void }) => (
  <IconButton icon={<CloseIcon />} label={label} onClick={onClick} />
)

export const without = (list: readonly string[], gone: string): string[] => list.filter(item => item !== gone)
