/*
 * Puts the kit's input fields on one page, group by group, with sample values in Indonesian. Each
 * group is a component with its own `useState` values, so typing in one leaves the others' state
 * alone, and the values last only while the page is mounted. Fields that answer the user get a
 * setter; those that show a fixed state, such as an error or a disabled field, get a constant
 * value and an empty `onChange`. The filled option lists stand outside the components and are
 * built once, when the module loads.
 */
import DeleteIcon from 'icon:delete'
import { useState } from 'react'
import { formatGeoPointE6 } from '../../shared/listing/map-point'
import { IconButton } from '../buttons/button'
import { CountedAmountField, RupiahAmountField } from '../fields/amount-field'
import { ChipLine, ChoiceChipRow, FilterChip, ManyChoiceChipRow } from '../fields/choice-chips'
import { CheckRow, RadioRows, Switch, SwitchRow } from '../fields/choice-rows'
import { DateField } from '../fields/dates/date-field'
import { MonthStepper } from '../fields/dates/month-stepper'
import { FieldLine } from '../fields/field-frame'
import { PercentField } from '../fields/percent-field'
import { SearchField } from '../fields/search-field'
import { SegmentedChoice } from '../fields/segmented-choice'
import { SelectField } from '../fields/select-field'
import { Stepper } from '../fields/stepper'
import { PhoneField, PinField, TextField } from '../fields/text-field'
import { UseCurrentLocationButton } from '../location'
import { ListRow } from '../rows/list-row'
import { SectionHeader } from '../rows/section-header'

/** Every field in its states, for the page that shows the whole kit. */
export function FieldsGallery() {
  // The groups share no props or state, so their order here decides only the order on the page.
  return (
    <>
      <TypedFields />
      <AmountFields />
      <DaysAndMonths />
      <Choices />
      <ChoiceRowsAndSteppers />
    </>
  )
}

/**
 * Text fields in their variants: empty, filled, wrong, read-only and disabled. The one with the
 * error keeps `Budi S`, since its handler drops whatever is typed, and so the message goes on
 * fitting the value.
 */
function TypedFields() {
  const [search, setSearch] = useState('')
  const [name, setName] = useState('')
  const [phone, setPhone] = useState('')
  const [pin, setPin] = useState('1234')
  // Written from two places: the note field, and the location button, which replaces the whole
  // text with the formatted point.
  const [note, setNote] = useState('Rumah kosong sejak Lebaran, kunci dititipkan ke Pak RT.')
  return (
    <>
      <SectionHeader title="Teks" />
      <SearchField
        label="Cari nomor rumah, nama, atau HP"
        value={search}
        onChange={setSearch}
        testId="search"
      />
      <TextField
        label="Nama warga (kepala keluarga)"
        hint="mis. Budi Santoso"
        help="Boleh kosong dulu bila belum tahu."
        capitalize="words"
        value={name}
        onChange={setName}
        testId="name"
      />
      <FieldLine>
        <TextField label="Blok" value="A" onChange={() => {}} />
        <TextField label="Nomor" value="12" onChange={() => {}} />
        <IconButton icon={<DeleteIcon />} label="Hapus" />
      </FieldLine>
      <PhoneField label="No. HP / WA" value={phone} onChange={setPhone} />
      <TextField
        label="Username"
        kind="code"
        value="Budi S"
        onChange={() => {}}
        error="Username 3–32 karakter (huruf kecil, angka, . _ -)"
      />
      <PinField label="PIN (4–8 angka)" value={pin} onChange={setPin} testId="pin" />
      <TextField label="Catatan (boleh kosong)" lines={2} value={note} onChange={setNote} />
      <TextField
        label="Username"
        help="Username tidak bisa diubah."
        readOnly
        value="siti"
        onChange={() => {}}
      />
      <TextField label="Nama kelompok" disabled value="RT 05 Melati" onChange={() => {}} />
      <UseCurrentLocationButton onFix={fix => setNote(formatGeoPointE6(fix))} />
    </>
  )
}

/**
 * The rupiah amount is a plain `number`, the other two are `number | null`, where null means that
 * nothing is filled in. An empty cash count is thus told apart from a counted zero.
 */
function AmountFields() {
  const [amount, setAmount] = useState(1250000)
  const [counted, setCounted] = useState<number | null>(null)
  const [percent, setPercent] = useState<number | null>(1050)
  return (
    <>
      <SectionHeader title="Uang dan persen" />
      <RupiahAmountField label="Jumlah" value={amount} onChange={setAmount} testId="amount" />
      <CountedAmountField
        label="Kas tunai"
        help="Hitung uang tunai. Kosongkan bila sama."
        value={counted}
        onChange={setCounted}
        testId="counted"
      />
      <PercentField
        label="Batas diskon tanpa persetujuan"
        help="Diskon manual di atas batas ini perlu PIN supervisor."
        value={percent}
        onChange={setPercent}
        testId="percent"
      />
    </>
  )
}

/**
 * The values come from the position: the second label becomes `account-1`, the one `DaysAndMonths`
 * starts with. Putting a label before it would move that first choice to another account.
 */
const accounts = ['Kas tunai', 'BCA 123-456-7890', 'QRIS', 'Kas arisan'].map((label, index) => ({
  value: `account-${index}`,
  label,
}))

/**
 * Days are `YYYY-MM-DD` text and months `YYYY-MM`, with null for no day yet. The month starts at
 * 2025-03, inside its bounds of 2024-01 and 2025-06, which leaves fourteen months back and three
 * ahead to try.
 */
function DaysAndMonths() {
  const [day, setDay] = useState<string | null>(null)
  const [month, setMonth] = useState('2025-03')
  const [account, setAccount] = useState<string | null>('account-1')
  return (
    <>
      <SectionHeader title="Tanggal, bulan, pilihan" />
      <MonthStepper value={month} onChange={setMonth} first="2024-01" last="2025-06" testId="month" />
      <DateField label="Tanggal bayar" value={day} onChange={setDay} last="2030-12-20" testId="day" />
      <DateField
        label="Tutup sampai tanggal"
        value="2025-03-05"
        onChange={() => {}}
        error="Tanggal ini sudah lewat"
      />
      <SelectField
        label="Dibayar dari"
        options={accounts}
        value={account}
        onChange={setAccount}
        testId="account"
      />
      <SelectField label="Akun masuk di aplikasi" options={[]} value={null} onChange={() => {}} disabled />
    </>
  )
}

/**
 * `value` is what the state holds and `label` what is read, so the starting `DIHUNI` in `Choices`
 * has to be spelled as it is here.
 */
const occupancies = [
  { value: 'DIHUNI', label: 'Dihuni' },
  { value: 'KOSONG', label: 'Rumah kosong' },
  { value: 'DIKONTRAKKAN', label: 'Dikontrakkan' },
]

/**
 * `A` becomes the value `A` with the label `Blok A`.
 */
const blocks = ['A', 'B', 'C', 'D'].map(block => ({ value: block, label: `Blok ${block}` }))

const accessModes = [
  { value: 'ALL', label: 'Semua outlet' },
  { value: 'SELECTED', label: 'Outlet terpilih' },
  { value: 'SINGLE', label: 'Satu outlet' },
]

/**
 * Both status rows read and set the same `occupancy`, so a choice in one shows in the other. The
 * blocks are an array instead of one value, as several may be chosen at once.
 */
function Choices() {
  const [occupancy, setOccupancy] = useState('DIHUNI')
  const [chosenBlocks, setChosenBlocks] = useState(['A', 'C'])
  const [all, setAll] = useState(false)
  const [access, setAccess] = useState('SELECTED')
  return (
    <>
      <SectionHeader title="Status rumah" />
      <ChoiceChipRow
        label="Status rumah"
        options={occupancies}
        value={occupancy}
        onChange={setOccupancy}
        testId="occupancy"
      />
      <SectionHeader title="Blok tugas" />
      <ManyChoiceChipRow
        label="Blok tugas"
        options={blocks}
        value={chosenBlocks}
        onChange={setChosenBlocks}
      />
      <ChipLine>
        <ChoiceChipRow label="Status rumah" options={occupancies} value={occupancy} onChange={setOccupancy} />
        <FilterChip label="Tampilkan yang pindah / berhenti" value={all} onChange={setAll} />
      </ChipLine>
      <SectionHeader title="Akses outlet" />
      <SegmentedChoice label="Akses outlet" options={accessModes} value={access} onChange={setAccess} />
    </>
  )
}

/**
 * `disabled` belongs to a single option, so one role can be barred while the other two stay open.
 */
const roles = [
  {
    value: 'PETUGAS',
    label: 'Penagih',
    detail: 'Penagih keliling: daftar rumah di blok tugasnya, terima tunai, kuitansi, setor ke bendahara.',
  },
  {
    value: 'CASHIER',
    label: 'Bendahara',
    detail: 'Tagihan, terima bayar, buku kas, uang keluar, tutup buku.',
  },
  { value: 'OWNER', label: 'Pemilik', detail: 'Semua akses (pemilik akun).', disabled: true },
]

function ChoiceRowsAndSteppers() {
  const [role, setRole] = useState('PETUGAS')
  const [agreed, setAgreed] = useState(true)
  // Shared by the first switch row and the bare switch in the list row, so turning either one
  // turns both.
  const [verify, setVerify] = useState(true)
  // Within the stepper's range of 1 to 28; every month has a 28th, so the due day exists even in
  // February.
  const [dueDay, setDueDay] = useState(10)
  return (
    <>
      <SectionHeader title="Peran" />
      <RadioRows label="Peran" options={roles} value={role} onChange={setRole} testId="role" />
      <CheckRow
        label="Saya setuju dengan syarat layanan dan kebijakan privasi Lumeka"
        value={agreed}
        onChange={setAgreed}
        testId="terms"
      />
      <SwitchRow
        label="Non-tunai dicek nanti (bawaan)"
        detail="Transfer dan QRIS yang dicatat ditandai “perlu cek” di Transaksi."
        value={verify}
        onChange={setVerify}
        testId="verify"
      />
      <SwitchRow label="Tunai" detail="Selalu aktif" value onChange={() => {}} disabled />
      <ListRow
        title="Rumah dua lantai"
        onClick={() => {}}
        trailing={null}
        action={<Switch label="Dipakai" value={verify} onChange={setVerify} />}
      />
      <Stepper
        label="Jatuh tempo tiap tanggal"
        value={dueDay}
        onChange={setDueDay}
        min={1}
        max={28}
        testId="due"
      />
    </>
  )
}
