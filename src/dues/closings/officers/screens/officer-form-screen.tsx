/*
 * Adds an officer, or changes one whose `id` is given. One answer supplies both the values the
 * form starts with and the accounts to choose from, and the save button sends the whole form to
 * `add` or `update`. Either action closes the page through the same `saved` options.
 */
import { useAction, useAnswer } from '../../../../page/door'
import { ChoiceChipRow } from '../../../../page/fields/choice-chips'
import { useForm } from '../../../../page/fields/form'
import { SelectField } from '../../../../page/fields/select-field'
import { TextField } from '../../../../page/fields/text-field'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { SectionHeader } from '../../../../page/rows/section-header'
import type { Close } from '../../../../page/stack/stack'
import { officerPositions } from '../../../../shared/labels/group'

/**
 * Stands in the select field for a `userId` of null, as the options carry strings. It is turned
 * back into null on choosing and must never reach the stored form.
 */
const NO_ACCOUNT = 'none'

/** For a new officer without `id`. */
export function OfficerFormScreen({ id, close }: { id?: string; close: Close<void> }) {
  // Asked without an id too, so a new officer also gets its starting values from here.
  const { officer, accounts } = useAnswer('officers', 'form', id)
  const { form, field, change } = useForm(officer, 'officer')
  const saved = { done: 'Pengurus disimpan', then: () => close() }
  // Both hooks run whatever the `id`, because React needs the same hooks in the same order on
  // every render. Which action is used is decided only on the click.
  const add = useAction('officers', 'add', saved)
  const update = useAction('officers', 'update', saved)
  return (
    <PageFrame
      title={id ? 'Ubah pengurus' : 'Tambah pengurus'}
      bottom={
        <MainAction
          busy={add.busy || update.busy}
          onClick={() => (id ? update(id, form) : add(form))}
          testId="officer-save"
        >
          Simpan
        </MainAction>
      }
    >
      <TextField {...field('name')} label="Nama" hint="mis. Bu Sari" capitalize="words" />
      {!id && (
        <>
          <SectionHeader title="Jabatan" />
          <ChoiceChipRow
            {...field('position')}
            label="Jabatan"
            options={officerPositions.map(({ code, label }) => ({ value: code, label }))}
            testId="officer-pos"
          />
        </>
      )}
      <SelectField
        label="Akun masuk di aplikasi (boleh kosong)"
        options={[
          { value: NO_ACCOUNT, label: 'Tidak memakai aplikasi' },
          ...accounts.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        // An account that is out of use isn't offered, and stays unless another is chosen.
        value={accounts.find(({ id }) => id === form.userId)?.id ?? NO_ACCOUNT}
        onChange={account => change({ userId: account === NO_ACCOUNT ? null : account })}
        testId="officer-login"
      />
    </PageFrame>
  )
}
