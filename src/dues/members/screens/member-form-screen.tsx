import { useRef } from 'react'
import { Button } from '../../../page/buttons/button'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction, useAnswer } from '../../../page/door'
import { ChoiceChipRow } from '../../../page/fields/choice-chips'
import { useForm } from '../../../page/fields/form'
import { PhoneField, TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Note, Text } from '../../../page/layout/text'
import { SaveHint } from '../../../page/rows/notice-card'
import { SectionHeader } from '../../../page/rows/section-header'
import { LabelValueRow } from '../../../page/rows/value-rows'
import { type Close, push } from '../../../page/stack/stack'
import { isLivedInAgain } from '../../../shared/empty-houses'
import { AppError } from '../../../shared/errors'
import { nikWarning } from '../../../shared/labels/group'
import { type Occupancy, occupancy as occupancies } from '../../../shared/labels/members'
import { formatRupiah } from '../../../shared/money'
import { removeNikNumbers } from '../../../shared/nik'
import { formatPeriodLabel } from '../../../shared/periods'
import type { BillTo } from '../members'
import type { SamePersonQuestion } from '../same-person'
import { FirstBilledMonth } from './first-billed-month'

interface MemberFormScreenProps {
  /** None for a new member. */
  memberId?: string
  close: Close<void>
}

/** One house or person, new or as it is known. */
export function MemberFormScreen({ memberId, close }: MemberFormScreenProps) {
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
  const { form, change, field } = useForm(initial, 'mf')

  /** What was last sent to be saved: an answer sends it again. */
  const sent = useRef(form)
  const send = (draft: typeof form, isSamePerson?: boolean) => {
    sent.current = draft
    save(memberId, draft, isSamePerson)
  }
  const offerNikRemoval = async (warning: string, note: string) => {
    if (!(await push<true>(answer => <NikWarningDialog warning={warning} close={answer} />))) return
    change({ note })
    send({ ...sent.current, note })
  }
  const askIfSame = async (question: SamePersonQuestion) => {
    const isSame = await push<boolean>(answer => <SamePersonDialog question={question} close={answer} />)
    if (isSame !== undefined) send(sent.current, isSame)
  }
  const save = useAction('members', 'save', {
    then: () => close(),
    failed: error => {
      if (!(error instanceof AppError)) return false
      const cleanNote = removeNikNumbers(sent.current.note)
      if (error.code === 'SAME_PERSON') askIfSame(error.data as SamePersonQuestion)
      else if (error.code === 'VIVOV_NIK' && cleanNote !== sent.current.note)
        offerNikRemoval(error.message, cleanNote)
      else return false
      return true
    },
  })

  const isHouse = kind === 'RUMAH'
  const classId = form.classId ?? choices.defaultClasses[form.occupancy] ?? null
  const getsOtherClass = form.classId !== initial.classId
  const monthlyDues =
    member && !getsOtherClass
      ? member.monthlyDues
      : choices.classes.find(({ id }) => id === classId)?.monthlyDues
  const tellBills = () => {
    if (!member) return undefined
    const isBack = isLivedInAgain({ ...member, occupancy: initial.occupancy }, form.occupancy)
    if (isBack && form.name !== initial.name) return choices.newBills?.[classId ?? '']
    if (member.status !== 'AKTIF') return isBack && `${member.code} aktif lagi mulai bulan depan.`
    if (getsOtherClass)
      return `Tarif golongan baru mulai tagihan ${formatPeriodLabel(choices.nextOpenMonth)}.`
    return (
      form.occupancy !== initial.occupancy && 'Tagihannya tetap: tarif ikut golongan, bukan status rumah.'
    )
  }
  const hint = tellBills()
  return (
    <PageFrame
      title={member ? `Ubah ${member.code}` : `Tambah ${memberWord.toLowerCase()}`}
      testId="member-form"
      bottom={
        <>
          {hint && <SaveHint tone="info">{hint}</SaveHint>}
          <MainAction busy={save.busy} onClick={() => send(form)} testId="mf-save">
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
        <FirstBilledMonth {...field('firstBilledMonth')} first={choices.earliestMonth} testId="mf-first" />
      )}
      <TextField {...field('note')} label="Catatan (boleh kosong)" help={nikWarning.noteHint} lines={2} />
    </PageFrame>
  )
}

/** The bills go to the contact, whoever is meant to pay them. */
function whoGetsBills({ name, billTo }: { name: string; billTo: BillTo }): string {
  const payer = billTo === 'PENYEWA' ? 'penyewa' : 'pemilik rumah'
  return name.trim() === ''
    ? `Tagihan dikirim ke kontak utama: tulis nama dan nomor ${payer} di atas.`
    : `Tagihan dikirim ke ${name.trim()}. Kalau itu bukan ${payer}, ganti nama dan nomor di atas.`
}

/** Going back answers nothing, and leaves the form as it is. */
const SamePersonDialog = ({ question, close }: { question: SamePersonQuestion; close: Close<boolean> }) => (
  <DialogFrame
    title={question.title}
    cancelLabel={null}
    onCancel={close}
    otherAction={
      <Button onClick={() => close(!question.yesIsSame)} testId="person-no">
        Bukan
      </Button>
    }
    confirmLabel={question.yesIsSame ? 'Ya, sama' : 'Ya, baru'}
    onConfirm={() => close(question.yesIsSame)}
    confirmTestId="person-yes"
  >
    <Text strong>{question.change}</Text>
    <Text>{question.ifYes}</Text>
    <Text>{question.ifNo}</Text>
  </DialogFrame>
)

/** A house gets "Pindah" when its people leave, not here. */
const offeredOccupancies = occupancies
  .filter(({ code }) => code !== 'PINDAH')
  .map(({ code, label }) => ({ value: code, label }))

const payers: { value: BillTo; label: string }[] = [
  { value: 'PEMILIK', label: 'Pemilik rumah' },
  { value: 'PENYEWA', label: 'Penyewa' },
]

const NikWarningDialog = ({ warning, close }: { warning: string; close: Close<true> }) => (
  <DialogFrame
    cancelLabel="Ubah sendiri"
    onCancel={close}
    confirmLabel="Hapus angka & simpan"
    onConfirm={() => close(true)}
    confirmTestId="nik-remove"
  >
    {warning}
  </DialogFrame>
)
