/*
 * Lists the member classes and lets managers add, rename or switch them off. The switch in a row
 * and the dialog share the `saveClass` action, and both send name and `active` together: the
 * switch repeats the name as it is, the dialog repeats `active`. A class out of use stays in the
 * list, muted, so that it can be switched on again.
 */
import AddIcon from 'icon:add'
import { useState } from 'react'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { type Answer, useAction, useAnswer } from '../../../page/door'
import { Switch } from '../../../page/fields/choice-rows'
import { TextField } from '../../../page/fields/text-field'
import { FloatingButton } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Text } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { type Close, push } from '../../../page/stack/stack'
import { formatRupiah } from '../../../shared/money'

type ListedClass = Answer<'members', 'classes'>['classes'][number]

/** Who pays by the same prices. */
export function MemberClassesScreen() {
  const { classes, canManage } = useAnswer('members', 'classes')
  // Without a class the dialog opens for a new one, so the add button calls this with no argument.
  const edit = (memberClass?: ListedClass) =>
    push<void>(close => <ClassDialog memberClass={memberClass} close={close} />)
  // For a class in use, `filter(Boolean)` takes out the false third part, and the detail ends
  // after the monthly amount.
  return (
    <PageFrame
      title="Golongan"
      testId="member-classes"
      floating={
        canManage && (
          <FloatingButton icon={<AddIcon />} label="Golongan" onClick={() => edit()} testId="class-add" />
        )
      }
    >
      <Text tone="muted">Golongan menentukan tarif tiap jenis vivov. Tarifnya diatur di Jenis vivov.</Text>
      {classes.length > 0 && (
        <RowGroup>
          {classes.map(memberClass => (
            <ListRow
              key={memberClass.id}
              title={memberClass.name}
              titleTone={memberClass.active ? undefined : 'muted'}
              detail={[
                `${memberClass.activeMembers} aktif`,
                `Vivov rutin per bulan ${formatRupiah(memberClass.monthlyDues)}`,
                !memberClass.active && 'Tidak dipakai',
              ]
                .filter(Boolean)
                .join(' · ')}
              onClick={canManage ? () => edit(memberClass) : undefined}
              trailing={null}
              action={canManage && <UseSwitch memberClass={memberClass} />}
              testId={`class-${memberClass.name}`}
            />
          ))}
        </RowGroup>
      )}
    </PageFrame>
  )
}

/**
 * A component of its own because it calls a hook: React doesn't allow `useAction` inside the loop
 * over the classes, whose number can change between renders.
 */
function UseSwitch({ memberClass: { id, name, active } }: { memberClass: ListedClass }) {
  const save = useAction('members', 'saveClass')
  // Shows `active` as the answer gives it and keeps no state of its own, so a save that fails
  // leaves the switch where it was. It is disabled while its save runs.
  return (
    <Switch
      label={`${name} dipakai`}
      value={active}
      onChange={on => save({ id, name, active: on })}
      disabled={save.busy}
    />
  )
}

interface ClassDialogProps {
  /** None for a new one. */
  memberClass?: ListedClass
  close: Close<void>
}

/** Stays open with what was typed until the class is stored. */
function ClassDialog({ memberClass, close }: ClassDialogProps) {
  // Taken from the class once, when the dialog opens; later changes to the class don't overwrite
  // what is being typed.
  const [name, setName] = useState(memberClass?.name ?? '')
  const save = useAction('members', 'saveClass', { then: () => close() })
  // For a new class both `id` and `active` are undefined. For an existing one `active` is passed
  // on unchanged, so a rename doesn't switch the class on or off.
  return (
    <DialogFrame
      title={memberClass ? 'Ubah golongan' : 'Golongan baru'}
      confirmLabel="Simpan"
      confirmTestId="class-ok"
      onConfirm={() => save({ id: memberClass?.id, name, active: memberClass?.active })}
      onCancel={close}
      busy={save.busy}
    >
      <TextField
        label="Nama golongan"
        hint="mis. Rumah dua lantai"
        value={name}
        onChange={setName}
        autoFocus
        testId="class-name"
      />
    </DialogFrame>
  )
}
