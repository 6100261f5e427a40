/*
 * Edits the position and the rights of one role, or of a new one when no `roleId` is given. The
 * 'roleEditor' answer brings the starting values and, for each right, whether it may be given or
 * is fixed; the form holds only the position and the keys of the ticked rights. Saving hands over
 * `roleId` and the form together. A role with a fixed position shows it in a read-only field, and
 * its form keeps the position it started with.
 */
import { useAction, useAnswer } from '../../page/door'
import { CheckRow } from '../../page/fields/choice-rows'
import { useForm } from '../../page/fields/form'
import { SelectField } from '../../page/fields/select-field'
import { TextField } from '../../page/fields/text-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { NoticeCard } from '../../page/rows/notice-card'
import { RowGroup } from '../../page/rows/row-group'
import type { Close } from '../../page/stack/stack'

interface RoleEditorScreenProps {
  /** None for a new role. */
  roleId?: string
  close: Close<void>
}

/** What a role may do, right by right. */
export function RoleEditorScreen({ roleId, close }: RoleEditorScreenProps) {
  const role = useAnswer('access', 'roleEditor', roleId)
  const save = useAction('access', 'saveRole', { done: 'Peran disimpan', then: () => close() })
  // Rights become a plain list of held keys: of a (held), b (not held) and c (held), the form
  // starts with ['a', 'c'].
  const initial = () => ({
    position: role.position as string | null,
    permissions: role.rights.filter(right => right.held).map(right => right.key),
  })
  const { form, change, field } = useForm(initial, 'role')
  // Read from the form and not from the answer, so the boxes follow unsaved ticks. This also
  // drives the locking: a right that may not be given can still be unticked while it is held, but
  // its row is then disabled, so it can't be ticked again. A fixed right is disabled either way.
  const held = form.permissions
  return (
    <PageFrame
      title={role.name === undefined ? 'Peran baru' : `Ubah ${role.name}`}
      subtitle={role.label === role.name ? undefined : role.label}
      bottom={
        <MainAction busy={save.busy} onClick={() => save(roleId, form)} testId="role-save">
          Simpan
        </MainAction>
      }
    >
      {role.fixedPosition === undefined ? (
        <SelectField
          {...field('position')}
          label="Jabatan"
          hint="Pilih jabatan"
          help={`Nama peran mengikuti jabatan (mis. Kasir, Kasir (2)).${role.hasServer ? ' Jabatan ini yang tampil di Akun Lumeka.' : ''}`}
          options={role.positions.map(({ code, label }) => ({ value: code, label }))}
        />
      ) : (
        <TextField
          label="Jabatan"
          help="Jabatan peran bawaan tetap. Hak aksesnya bisa disesuaikan."
          value={role.fixedPosition}
          onChange={() => {}}
          readOnly
        />
      )}
      {role.givesOnlyOwnRights && (
        <NoticeCard tone="info">Anda hanya bisa memberi hak yang Anda miliki sendiri.</NoticeCard>
      )}
      <RowGroup>
        {role.rights.map(({ key, label, mayGive, isFixed }) => (
          <CheckRow
            key={key}
            label={label}
            detail={isFixed ? `${key} · selalu dimiliki` : key}
            value={held.includes(key)}
            onChange={on =>
              change({ permissions: on ? [...held, key] : held.filter(other => other !== key) })
            }
            disabled={isFixed || (!mayGive && !held.includes(key))}
            testId={`perm-${key}`}
          />
        ))}
      </RowGroup>
    </PageFrame>
  )
}
