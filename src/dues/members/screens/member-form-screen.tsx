/*
 * Draws one form for both adding and changing a house or person: without a `memberId` the answer
 * carries no member, and the fields start from defaults. The answer to 'form' is split into the
 * member and the choices around it, `useForm` holds what is typed, and `useMemberSaving` gets the
 * whole form when the main button is tapped. The class shown, the monthly dues and the hint about
 * bills depend on several fields at once, so they are worked out on each render and not kept in
 * the form.
 */
import { useAnswer } from '../../../page/door'
import { ChoiceChipRow } from '../../../page/fields/choice-chips'
import { useForm } from '../../../page/fields/form'
import { PhoneField, TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import { SaveHint } from '../../../page/rows/notice-card'
import { SectionHeader } from '../../../page/rows/section-header'
import { LabelValueRow } from '../../../page/rows/value-rows'
import type { Close } from '../../../page/stack/stack'
import { nikWarning } from '../../../shared/labels/group'
import { type Occupancy, occupancy as occupancies } from '../../../shared/labels/members'
import { formatRupiah } from '../../../shared/money'
import type { BillTo } from '../members'
import { tellBills } from './bills-to-come'
import { FirstBilledMonth } from './first-billed-month'
import { useMemberSaving } from './member-saving'

interface MemberFormScreenProps {
  /** None for a new member. */
  memberId?: string
  /**
   * Handed on to `useMemberSaving`, which calls it only after a save has gone through.
   */
  close: Close<void>
}

/** One house or person, new or as it is known. */
export function MemberFormScreen({ memberId, close }: MemberFormScreenProps) {
  // `choices` is the rest of the answer, such as the classes, the default class for each occupancy
  // and the months. It goes on whole to `tellBills`, so taking another field out here also takes
  // it from there.
  const { kind, memberWord, member, ...choices } = useAnswer('members', 'form', memberId)
  const initial = {
    code: member?.code ?? '',
    name: member?.contactName ?? '',
    phone: member?.contactPhone ?? '',
    /** None while it is the one that fits. */
    classId: member?.classId ?? null,
    occupancy: member?.occupancy ?? ('DIHUNI' as Occupancy),
    billTo: member?.billTo ?? ('PEMILIK' as BillTo),
    firstBilledMonth: choices.firstBilledMonth,
    note: member?.note ?? '',
  }
  // The result of `field(...)` is spread onto the inputs, and a prop written after the spread wins
  // over it. The class chips rely on this to show the class that fits while the form holds null,
  // and the occupancy chips to reset the class along with their own value. Moving the spread to
  // the end would undo both.
  const { form, change, field } = useForm(initial, 'mf')
  // `change` goes along because saving may have to write a note without identity numbers back into
  // the form.
  const { send, busy } = useMemberSaving(memberId, change, close)

  const isHouse = kind === 'RUMAH'
  // A class in the form wins, and null falls back to the default of the chosen occupancy. The
  // fallback is only shown: `send(form)` still carries null.
  const classId = form.classId ?? choices.defaultClasses[form.occupancy] ?? null
  // As long as the class is the one the member came with, the amount is the member's own and not
  // that of the class list. Choosing another class shows that class's amount, and going back
  // brings the member's own again. If no class is found the amount is undefined and the row is
  // left out.
  const monthlyDues =
    member && form.classId === initial.classId
      ? member.monthlyDues
      : choices.classes.find(({ id }) => id === classId)?.monthlyDues
  // Compares the stored member with the form as it stands now. A new member has nothing to
  // compare, so no hint appears.
  const hint = member && tellBills({ ...choices, member }, form)
  return (
    <PageFrame
      title={member ? `Ubah ${member.code}` : `Tambah ${memberWord.toLowerCase()}`}
      testId="member-form"
      bottom={
        <>
          {hint && <SaveHint tone="info">{hint}</SaveHint>}
          <MainAction busy={busy} onClick={() => send(form)} testId="mf-save">
            Simpan
          </MainAction>
        </>
      }
    >
      {isHouse && (
        <TextField
          {...field('code')}
          label="Nomor rumah"
          help={'Blok dan nomor. "Blok C No. 12" juga boleh.'}
          hint="mis. C-12"
          kind="code"
          capitalize="characters"
        />
      )}
      <TextField
        {...field('name')}
        label={isHouse ? 'Nama warga (kepala keluarga)' : 'Nama'}
        help={isHouse ? 'Boleh kosong dulu bila belum tahu.' : undefined}
        capitalize="words"
      />
      <PhoneField {...field('phone')} label="No. HP / WA" />

      <SectionHeader title="Golongan" />
      <ChoiceChipRow
        {...field('classId')}
        label="Golongan"
        options={choices.classes.map(({ id, name }) => ({ value: id, label: name }))}
        value={classId}
      />
      {monthlyDues !== undefined && (
        <LabelValueRow label="Vivov rutin per bulan" value={formatRupiah(monthlyDues)} testId="mf-dues" />
      )}

      {isHouse && (
        <>
          <SectionHeader title="Status rumah" />
          <ChoiceChipRow
            {...field('occupancy')}
            label="Status rumah"
            options={offeredOccupancies}
            // The class of a new house follows, unless the officer goes on to choose one.
            onChange={occupancy => change(member ? { occupancy } : { occupancy, classId: null })}
          />
        </>
      )}
      {isHouse && form.occupancy === 'DIKONTRAKKAN' && (
        <>
          <SectionHeader title="Tagihan dikirim ke" />
          <ChoiceChipRow {...field('billTo')} label="Tagihan dikirim ke" options={payers} />
          <Note>{whoGetsBills(form)}</Note>
        </>
      )}
      {!member && (
        <FirstBilledMonth
          {...field('firstBilledMonth')}
          first={choices.earliestMonth}
          fees={choices.billedFees}
          testId="mf-first"
        />
      )}
      <TextField {...field('note')} label="Catatan (boleh kosong)" help={nikWarning.noteHint} lines={2} />
    </PageFrame>
  )
}

/** The bills go to the contact, whoever is meant to pay them. */
function whoGetsBills({ name, billTo }: { name: string; billTo: BillTo }): string {
  const payer = billTo === 'PENYEWA' ? 'penyewa' : 'pemilik rumah'
  // A name of spaces counts as empty. With " Budi " and PENYEWA the text begins "Tagihan dikirim
  // ke Budi. Kalau itu bukan penyewa".
  return name.trim() === ''
    ? `Tagihan dikirim ke kontak utama: tulis nama dan nomor ${payer} di atas.`
    : `Tagihan dikirim ke ${name.trim()}. Kalau itu bukan ${payer}, ganti nama dan nomor di atas.`
}

/** A house gets "Pindah" when its people leave, not here. */
const offeredOccupancies = occupancies
  .filter(({ code }) => code !== 'PINDAH')
  .map(({ code, label }) => ({ value: code, label }))

const payers: { value: BillTo; label: string }[] = [
  { value: 'PEMILIK', label: 'Pemilik rumah' },
  { value: 'PENYEWA', label: 'Penyewa' },
]
