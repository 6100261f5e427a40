/*
 * Adds or edits one staff member in a single form, which starts from the 'staffEditor' answer and
 * goes to 'saveStaff' as a whole. The chosen role steers the rest: it can set the outlet mode,
 * offer a member without a phone, and hide the outlet part for an owner. `OutletAccess` works on
 * the same form through `change`, so its choices are saved together with the others. An unknown
 * member gets an error notice above the form.
 */
import SaveIcon from 'icon:save'
import { useAction, useAnswer } from '../../page/door'
import { RadioRows, SwitchRow } from '../../page/fields/choice-rows'
import { useForm } from '../../page/fields/form'
import { PhoneField, PinField, TextField } from '../../page/fields/text-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { NoticeCard, SaveHint } from '../../page/rows/notice-card'
import { RowGroup } from '../../page/rows/row-group'
import { SectionHeader } from '../../page/rows/section-header'
import type { Close } from '../../page/stack/stack'
import { formatRupiah } from '../../shared/money'
import { OutletAccess } from './outlet-access'

interface StaffEditorPageProps {
  /** None for a new member. */
  staffId?: string
  close: Close<void>
}

/** One member of the staff: who it is, what the role allows, and where. */
export function StaffEditorPage({ staffId, close }: StaffEditorPageProps) {
  const editor = useAnswer('access', 'staffEditor', staffId)
  const { form, change, field } = useForm(editor.form, 'staff')
  // Separates the two uses of the page: only a new member's username can be typed, and only an
  // existing member has the switch for being active, which is locked for one's own account.
  const isNew = staffId === undefined
  // Before a save that switches somebody off, a hint above the button says that the cash in hand
  // will be recorded as handed in. With 50,000 in hand it appears as soon as the switch is off;
  // with 0 it doesn't.
  const save = useAction('access', 'saveStaff', {
    done: isNew ? `Staf ${form.name.trim()} ditambahkan` : 'Data staf disimpan',
    then: () => close(),
  })

  // Undefined while `roleId` matches no offered role. The phone switch then stays away, but the
  // outlet part can appear, since it is withheld only from 'OWNER'.
  const role = editor.roles.find(({ id }) => id === form.roleId)
  const chooseRole = (id: string) => {
    // The id comes from the radio rows, which are built from this same list, so the search finds a
    // role.
    const chosen = editor.roles.find(other => other.id === id)!
    // A new member takes over the mode of each role that is picked: a role with 'SINGLE' sets
    // 'SINGLE', even over a mode chosen by hand before. An existing member keeps the present mode,
    // so a change of role doesn't alter where that person may sign in.
    change({ roleId: id, outletMode: isNew ? chosen.outletMode : form.outletMode })
  }
  // The PIN fields are hidden only while this holds and `noPhone` is on. Picking another role
  // afterwards brings them back, even though `noPhone` in the form is still on, because both
  // conditions are tested together.
  const mayLackPhone = isNew && role?.systemRole === 'PETUGAS'
  return (
    <PageFrame
      title={isNew ? 'Tambah staf' : 'Ubah staf'}
      maxWidth={640}
      bottom={
        <>
          {!form.active && editor.cashInHand > 0 && (
            <SaveHint testId="staff-cash">
              Tunai {formatRupiah(editor.cashInHand)} yang dipegang {form.name.trim()} akan dicatat sudah
              disetor.
            </SaveHint>
          )}
          <MainAction
            icon={<SaveIcon />}
            busy={save.busy}
            onClick={() => save(staffId, form)}
            testId="staff-save"
          >
            {isNew ? 'Tambah staf' : 'Simpan'}
          </MainAction>
        </>
      }
    >
      {!editor.isFound && <NoticeCard tone="error">Staf tidak ditemukan.</NoticeCard>}
      <TextField {...field('name')} label="Nama" hint="mis. Budi" capitalize="words" />
      <PhoneField
        {...field('phone')}
        label="No. HP (opsional)"
        help={editor.hasServer ? 'Untuk Akun Lumeka staf. Login tetap dengan PIN.' : undefined}
      />
      <TextField
        {...field('username')}
        label="Username"
        hint="mis. budi"
        kind="code"
        readOnly={!isNew}
        help={
          isNew
            ? 'Huruf kecil/angka, 3–32 karakter. Dipakai saat persetujuan supervisor.'
            : 'Username tidak bisa diubah.'
        }
      />

      <SectionHeader title="Peran" />
      <RadioRows
        label="Peran"
        options={editor.roles.map(({ id, name, label, systemRole, description }) => ({
          value: id,
          label,
          detail: description,
          testId: `role-${systemRole ?? name}`,
        }))}
        value={form.roleId}
        onChange={chooseRole}
      />

      {mayLackPhone && (
        <RowGroup>
          <SwitchRow
            {...field('noPhone')}
            label="Tidak memakai HP"
            detail="Dibuat dengan PIN acak. Tetap bisa dipilih di order dan mendapat komisi."
            testId="staff-no-phone"
          />
        </RowGroup>
      )}
      {!(mayLackPhone && form.noPhone) && (
        <>
          <PinField
            {...field('pin')}
            label={isNew ? 'PIN (4–8 angka)' : 'PIN baru (kosongkan bila tidak diganti)'}
            help={editor.pinWarning}
          />
          <PinField {...field('repeatedPin')} label="Ulangi PIN" />
        </>
      )}

      {editor.hasSeveralOutlets && role?.systemRole !== 'OWNER' && (
        <OutletAccess
          value={form}
          onChange={change}
          outlets={editor.outlets}
          mayGiveAll={editor.mayGiveAllOutlets}
        />
      )}

      <RowGroup>
        <SwitchRow
          {...field('courier')}
          label="Kurir antar-jemput"
          detail="Muncul di daftar petugas antar; cabang dengan kurir aktif bisa menerima permintaan jemput dari web."
        />
        {!isNew && (
          <SwitchRow
            {...field('active')}
            label="Aktif"
            detail={
              editor.isSelf
                ? 'Akun sendiri tidak bisa dinonaktifkan.'
                : 'Staf nonaktif tidak bisa masuk di perangkat mana pun.'
            }
            disabled={editor.isSelf}
          />
        )}
      </RowGroup>
    </PageFrame>
  )
}
