/*
 * Builds a range of houses from a few fields, shows what would come of it and creates those not
 * there yet. The typed text becomes one `range`, which goes to the preview and, with class and
 * month added, to saving, so both work from the same input. The preview answers the codes of the
 * range and those in use; what remains gives the number on the button, which is disabled at none.
 */
import HousesIcon from 'icon:holiday_village'
import { type Answer, useAction, useAnswer } from '../../../page/door'
import { useForm } from '../../../page/fields/form'
import { SelectField } from '../../../page/fields/select-field'
import { TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Columns } from '../../../page/layout/stacks'
import { SaveHint } from '../../../page/rows/notice-card'
import type { Close } from '../../../page/stack/stack'
import { FirstBilledMonth } from './first-billed-month'

/** A whole block of houses, from its first to its last number. */
export function BulkHousesScreen({ close }: { close: Close<void> }) {
  const { classes, defaultClasses, earliestMonth, ...defaults } = useAnswer('members', 'form')
  const initial = {
    block: 'A',
    first: '1',
    last: '20',
    missing: '',
    lettered: '',
    /** None while it is the one that fits. */
    classId: null as string | null,
    firstBilledMonth: defaults.firstBilledMonth,
  }
  const { form, change, field } = useForm(initial, 'bulk')
  const numberField = (name: 'first' | 'last') => ({
    ...field(name),
    // Stands after the spread so that it wins over a handler from `field`. All but digits is taken
    // out while typing: "A12" becomes "12".
    onChange: (typed: string) => change({ [name]: typed.replace(/\D/g, '') }),
  })

  // Made anew from the form on each render, which is how the preview follows the typing. An
  // emptied number field goes out as 0.
  const range = {
    block: form.block,
    first: Number(form.first),
    last: Number(form.last),
    missing: splitNumberList(form.missing),
    lettered: splitNumberList(form.lettered),
  }
  const preview = useAnswer('members', 'previewHouses', range)
  const added = newCodes(preview)
  const add = useAction('members', 'addHouses', {
    done: ids => `${ids.length} rumah ditambahkan`,
    then: () => close(),
  })
  // The class field shows the default for DIHUNI while `form.classId` is null, and null is what
  // gets sent then. Only a class that somebody picked is passed on by its id.
  return (
    <PageFrame
      title="Tambah rumah sekaligus"
      testId="bulk-houses"
      bottom={
        <>
          <SaveHint tone={preview.error ? 'error' : 'info'} testId="bulk-preview">
            {preview.error ?? previewText(added, preview.existing)}
          </SaveHint>
          <MainAction
            icon={<HousesIcon />}
            disabled={added.length === 0}
            busy={add.busy}
            onClick={() => add({ ...range, classId: form.classId, firstBilledMonth: form.firstBilledMonth })}
            testId="bulk-save"
          >
            Buat {added.length} rumah
          </MainAction>
        </>
      }
    >
      <TextField
        {...field('block')}
        label="Blok"
        help="Kosongkan bila rumah tanpa blok"
        hint="mis. C"
        kind="code"
        capitalize="characters"
      />
      <Columns least={100}>
        <TextField {...numberField('first')} label="Nomor dari" kind="digits" testId="bulk-from" />
        <TextField {...numberField('last')} label="sampai" kind="digits" testId="bulk-to" />
      </Columns>
      <TextField
        {...field('missing')}
        label="Nomor yang tidak ada (boleh kosong)"
        hint="mis. 4, 13"
        kind="code"
        testId="bulk-skip"
      />
      <TextField
        {...field('lettered')}
        label="Nomor berhuruf (boleh kosong)"
        hint="mis. 12A"
        kind="code"
        capitalize="characters"
        testId="bulk-extra"
      />
      <SelectField
        {...field('classId')}
        label="Golongan"
        options={classes.map(({ id, name }) => ({ value: id, label: name }))}
        value={form.classId ?? defaultClasses.DIHUNI ?? null}
        testId="bulk-class"
      />
      <FirstBilledMonth
        {...field('firstBilledMonth')}
        first={earliestMonth}
        fees={defaults.billedFees}
        testId="bulk-first"
      />
    </PageFrame>
  )
}

/**
 * "4, 13" gives "4" and "13". The filter drops the empty pieces that a comma at the end or an
 * empty field would leave, so an empty field gives an empty list.
 */
const splitNumberList = (typed: string) => typed.split(/[,\s]+/).filter(Boolean)

type HousePreview = Answer<'members', 'previewHouses'>

/**
 * Codes already in use are left out here, so the button counts only houses that would be new.
 */
const newCodes = ({ codes, existing }: HousePreview) => codes.filter(code => !existing.includes(code))

function previewText(added: readonly string[], existing: readonly string[]): string {
  // Up to eight codes are written out. Of more, the first four and the last are shown: with
  // twenty, numbers one to four and the twentieth.
  const listed = added.length > 8 ? `${added.slice(0, 4).join(', ')} … ${added.at(-1)}` : added.join(', ')
  const skipped = existing.length > 0 ? `\nSudah ada, dilewati: ${existing.join(', ')}` : ''
  // With nothing to add, the colon goes as well and "0 rumah" remains, followed by the skipped
  // codes on a line of their own.
  return `${added.length} rumah${listed && `: ${listed}`}${skipped}`
}
