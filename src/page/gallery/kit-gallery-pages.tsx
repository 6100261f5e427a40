/*
 * Sample pages that show the kit at work: buttons and type, dialogs and messages, tabs below one
 * header, and a list with its detail. The names, amounts and the PIN check are made up here, and
 * timers take the place of slow work. Each page holds its own state, and two of them share the
 * `houses` list. Further pages are opened through `push`, whose promise can bring a value back, as
 * `MemberForm` does for `MembersPage`, or through `replace`.
 */
import AddIcon from 'icon:add'
import DeleteIcon from 'icon:delete'
import EditIcon from 'icon:edit'
import PeopleIcon from 'icon:group'
import HomeIcon from 'icon:home'
import ShareIcon from 'icon:share'
import WalletIcon from 'icon:wallet'
import { useState } from 'react'
import { AppError } from '../../shared/errors'
import { formatRupiah } from '../../shared/money'
import { ActionRow, Button, ButtonRow, IconButton } from '../buttons/button'
import { copyText } from '../clipboard'
import { askKetuaApproval, askOwnPin, noCredentials, SupervisorApproval } from '../dialogs/approval'
import { askReason, askTextDialog, confirmDialog } from '../dialogs/dialogs'
import { pickFromList, tickFromList } from '../dialogs/pick-sheets'
import { chooseFromSheet, photoSourceSheet } from '../dialogs/sheets'
import { SearchField } from '../fields/search-field'
import { TabRow } from '../fields/tab-row'
import { TextField } from '../fields/text-field'
import { FloatingButton, MainAction } from '../frame/bottom-areas'
import { PageFrame } from '../frame/frame'
import { TabbedPage } from '../frame/tabbed-page'
import { TitleBar } from '../frame/title-bar'
import { Beside, Card, Divider, Emblem, Inline } from '../layout/stacks'
import { Heading, Note, Text } from '../layout/text'
import { useIsWideLayout } from '../look/window-size'
import { showErrorSnackbar, showInfoSnackbar, showNoticeSnackbar, useUndoBar } from '../messages/messages'
import { EmptyStateText } from '../rows/empty-state'
import { ListRow } from '../rows/list-row'
import { LongList } from '../rows/long-list'
import { SaveHint } from '../rows/notice-card'
import { RowGroup } from '../rows/row-group'
import { SectionHeader } from '../rows/section-header'
import { TabularAmountRow } from '../rows/value-rows'
import { openWhatsAppChat, shareGeneratedFile, shareText } from '../sharing'
import { type Close, push, replace } from '../stack/stack'

export function ButtonsPage() {
  const [busy, setBusy] = useState(false)
  const save = () => {
    // Keeps the main action busy for 1.5 seconds, as a save would, then frees it.
    setBusy(true)
    setTimeout(() => setBusy(false), 1500)
  }
  return (
    <PageFrame
      title="Tombol dan huruf"
      subtitle="Satu tombol utama di bawah"
      maxWidth={520}
      bottom={
        <>
          <SaveHint>Saldo Kas umum jadi minus.</SaveHint>
          <TabularAmountRow label="Total" value={formatRupiah(1250000)} bold />
          <MainAction busy={busy} onClick={save}>
            Terima pembayaran
          </MainAction>
        </>
      }
    >
      <Inline>
        <Button variant="filled">Simpan</Button>
        <Button icon={<ShareIcon />}>Bagikan</Button>
        <Button variant="text">Batal</Button>
        <Button variant="filled" disabled>
          Simpan
        </Button>
        <Button icon={<DeleteIcon />} destructive>
          Hapus
        </Button>
        <Button busy>Mengirim</Button>
      </Inline>
      <ButtonRow>
        <Button>
          Kirim berikutnya: C-12 Raden Mas Bagus Hendra Wijaya Kusuma Diningrat dan keluarga besar
        </Button>
      </ButtonRow>
      <ActionRow>
        {['Pindah pos dana', 'Pindah akun kas', 'Tutup buku', 'Saldo awal', 'Laporan'].map(label => (
          <Button key={label} icon={<WalletIcon />}>
            {label}
          </Button>
        ))}
      </ActionRow>
      <Card title="Kartu">
        <Beside start={<Emblem icon={<HomeIcon />} />} end={<IconButton icon={<EditIcon />} label="Ubah" />}>
          Jalan Melati 5
        </Beside>
        <Text size="code">KWT-2025-0012</Text>
      </Card>
      <Divider />
      <Heading size="large">Kas RT 05 Melati</Heading>
      <Heading size="large">{formatRupiah(12750000)}</Heading>
      <Heading>Judul halaman</Heading>
      <Text strong>Judul kecil</Text>
      <Text>Iuran bulan ini sudah dibayar 34 dari 40 rumah.</Text>
      <Note>Terakhir diperbarui 12 Okt 09:05</Note>
    </PageFrame>
  )
}

/**
 * 1,200 entries, so that pickers and list have something long to work through. The detail repeats
 * every four: A6 has index 5, and 5 % 4 is 1, so it reads `Siti Aminah`. The values are unique,
 * which `MembersPage` needs because it uses them as row keys.
 */
const houses = Array.from({ length: 1200 }, (_, index) => ({
  value: `A${index + 1}`,
  label: `Blok A${index + 1}`,
  detail: ['Budi Santoso', 'Siti Aminah', 'Hendra Wijaya', 'Rumah kosong'][index % 4],
}))

/**
 * Accepts a single PIN, the one its error text names. A wrong one is refused by throwing and not
 * by returning false, so whoever awaits this gets the `AppError`; on success `finish` has nothing
 * left to do.
 */
async function tryPin(pin: string) {
  if (pin !== '1234') throw new AppError('LOGIN_FAILED', 'PIN salah. Di sini 1234.')
  return { result: true, finish() {} }
}

/**
 * Offers dialogs, sheets, messages and sharing as rows to tap. `credentials` serves only the
 * approval fields below the rows. `onWork` comes from outside, because `KitGallery` keeps the
 * progress of that job.
 */
export function DialogsPage({ onWork }: { onWork: () => void }) {
  const [credentials, setCredentials] = useState(noCredentials)
  const undoBar = useUndoBar()
  // `JSON.stringify` gives undefined for undefined, which then reads `tidak ada`; null still reads
  // `null`, and text keeps its quotes, so the kinds of answer can be told apart.
  const say = (answer: unknown) => showInfoSnackbar(`Jawaban: ${JSON.stringify(answer) ?? 'tidak ada'}`)
  const pay = async () => {
    // Waits until the undo bar has ended. Only `undone` and `elapsed` bring a message; any other
    // ending passes in silence.
    const end = await undoBar(`Menyimpan ${formatRupiah(50000)}…`, 'pay-undo')
    if (end === 'undone') showInfoSnackbar('Dibatalkan, belum ada yang disimpan')
    if (end === 'elapsed') showInfoSnackbar('Tersimpan')
  }
  const menu = () =>
    chooseFromSheet(
      'Blok A7',
      [
        { value: 'edit', label: 'Ubah nama', icon: <EditIcon /> },
        { value: 'share', label: 'Bagikan tautan warga', detail: 'Lewat WhatsApp', icon: <ShareIcon /> },
        { value: 'end', label: 'Selesai menjabat', icon: <DeleteIcon /> },
      ],
      { subtitle: 'Budi Santoso' },
    )
  // Shared by the pickers for one and for several, which add their own title and, for several, the
  // limit of 3.
  const house = { options: houses, searchLabel: 'Cari nomor rumah atau nama', testId: 'house' }
  // Title and action in pairs. The title is also the React key below, so no two may be alike. The
  // actions are functions, so nothing runs before the tap. `askKetuaApproval` hands over an object
  // from which the PIN is taken, `askOwnPin` the bare PIN, hence `tryPin` is wrapped for the one
  // and passed as it is to the other.
  const rows: [string, () => unknown][] = [
    [
      'Konfirmasi',
      async () =>
        say(
          await confirmDialog('Selesaikan vivov khusus?', 'Selesai', {
            body: 'Sumbangan baru tidak diterima lagi. Yang sudah masuk tetap tercatat.',
          }),
        ),
    ],
    ['Hapus', async () => say(await confirmDialog('Hapus foto bukti?', 'Hapus', { destructive: true }))],
    [
      'Alasan',
      async () => say(await askReason('Batalkan tagihan', 'Batalkan', { body: 'Warga melihat alasannya.' })),
    ],
    ['Teks', async () => say(await askTextDialog('Ganti nama', 'Simpan', { label: 'Nama', initial: 'Kas' }))],
    [
      'Persetujuan Ketua',
      async () => say(await askKetuaApproval('Uang keluar perlu disetujui Ketua.', ({ pin }) => tryPin(pin))),
    ],
    ['PIN sendiri', async () => say(await askOwnPin('Hapus semua data?', tryPin))],
    ['Menu', async () => say(await menu())],
    ['Sumber foto', async () => say(await photoSourceSheet())],
    ['Pilih satu dari 1.200', async () => say(await pickFromList({ title: 'Pilih rumah', ...house }))],
    [
      'Centang paling banyak 3',
      async () => say(await tickFromList({ title: 'Pilih rumah', ...house, confirmLabel: 'Pilih', max: 3 })),
    ],
    ['Pesan', () => showInfoSnackbar('Tersimpan')],
    [
      'Kabar yang menunggu',
      () => showNoticeSnackbar('Ada balasan.', { label: 'Lihat', run: () => say('dilihat') }),
    ],
    ['Pesan salah', () => showErrorSnackbar(new AppError('INVALID', 'Nominal tidak valid'))],
    [
      'Pesan dengan detail teknis',
      () =>
        showErrorSnackbar(
          new AppError(
            'SERVER',
            'Server tidak bisa dihubungi. Coba lagi nanti.',
            'POST /sync/push 503 upstream',
          ),
        ),
    ],
    ['Pesan tak terduga', () => showErrorSnackbar(new TypeError('x is undefined'))],
    ['Bilah urungkan', pay],
    ['Buka WhatsApp', async () => say(await openWhatsAppChat('0812-3456-7890', 'Halo Pak Budi'))],
    ['Bagikan teks', async () => say(await shareText('Laporan kas RT 05'))],
    [
      'Bagikan berkas',
      () => shareGeneratedFile('laporan.txt', async () => 'Saldo 12.750.000', 'Laporan kas', 'text/plain'),
    ],
    ['Salin', () => copyText('Laporan kas RT 05')],
    ['Pekerjaan panjang', onWork],
  ]
  return (
    <PageFrame title="Dialog, lembar dan pesan" bottom={<MainAction>Aksi utama</MainAction>}>
      <RowGroup>
        {rows.map(([title, act]) => (
          <ListRow key={title} title={title} onClick={act} />
        ))}
      </RowGroup>
      <SupervisorApproval
        reason="Anda tidak punya hak batal/retur."
        value={credentials}
        onChange={setCredentials}
      />
    </PageFrame>
  )
}

/**
 * Three tabs below one branded title bar. `home` is the first key and also the starting value, so
 * the back step of `TabbedPage` is off at first; on another tab, going back leads to `home`.
 */
export function HomePage() {
  const [tab, setTab] = useState('home')
  // Without a header of its own, since the one from `TabbedPage` stands above. The refresh promise
  // settles after 1.2 seconds, so there is time to see it run.
  const today = (
    <PageFrame header={null} onRefresh={() => new Promise(done => setTimeout(done, 1200))}>
      <SectionHeader title="Hari ini" />
      <RowGroup>
        <ListRow title="Pesan di atas tab" onClick={() => showInfoSnackbar('Tersimpan')} />
      </RowGroup>
    </PageFrame>
  )
  // One element for two tabs; React mounts it once in each, so they share no state.
  const empty = (
    <PageFrame header={null}>
      <EmptyStateText text="Belum ada isinya." />
    </PageFrame>
  )
  return (
    <TabbedPage
      header={<TitleBar branded title="RT 05 Melati" subtitle="Selamat pagi, Bu Siti" />}
      tabs={[
        { key: 'home', label: 'Beranda', icon: <HomeIcon />, page: today },
        { key: 'members', label: 'Warga', icon: <PeopleIcon />, page: empty },
        { key: 'cash', label: 'Kas', icon: <WalletIcon />, page: empty },
      ]}
      value={tab}
      onChange={setTab}
    />
  )
}

/**
 * A searchable list with a detail. Where the layout is wide, the tapped house goes into `opened`
 * and shows in `detail`; otherwise its page is pushed over the list.
 */
export function MembersPage() {
  const [search, setSearch] = useState('')
  const [opened, setOpened] = useState<string>()
  const [tab, setTab] = useState('all')
  const isWide = useIsWideLayout()
  const open = (house: string) => {
    if (isWide) setOpened(house)
    else void push(() => <MemberPage house={house} />)
  }
  const add = async () => {
    // Resumes when the pushed form closes. An empty name, or none at all, brings no message.
    const name = await push<string>(close => <MemberForm close={close} />)
    if (name) showInfoSnackbar(`${name} ditambahkan`)
  }
  // The filter looks in label and detail together, both sides in lower case: `a12` finds A12, A120
  // to A129 and A1200, twelve houses. An empty search matches every house. `selected` also asks
  // for `isWide`, because a house opened earlier stays in `opened` when the window gets narrow.
  return (
    <PageFrame
      title="Warga"
      actions={<IconButton icon={<ShareIcon />} label="Bagikan" />}
      top={
        <>
          <TabRow
            options={[
              { value: 'all', label: 'Semua' },
              { value: 'unpaid', label: 'Belum bayar' },
            ]}
            value={tab}
            onChange={setTab}
          />
          <SearchField label="Cari nomor rumah atau nama" value={search} onChange={setSearch} />
        </>
      }
      floating={<FloatingButton icon={<AddIcon />} label="Tambah warga" onClick={add} testId="add" />}
      onRefresh={() => new Promise(resolve => setTimeout(resolve, 1200))}
      detail={opened ? <MemberPage house={opened} /> : <EmptyStateText text="Pilih rumah di sebelah kiri." />}
    >
      <LongList
        items={houses.filter(house =>
          `${house.label} ${house.detail}`.toLowerCase().includes(search.toLowerCase()),
        )}
        keyOf={house => house.value}
        row={house => (
          <ListRow
            icon={house.value}
            title={house.label}
            detail={house.detail}
            amount={formatRupiah(150000)}
            selected={isWide && opened === house.value}
            onClick={() => open(house.value)}
          />
        )}
      />
    </PageFrame>
  )
}

/**
 * Adds a letter to the house at each step, which makes the stack visible in the title: from A7,
 * opening one on top gives `Blok A7b`, and replacing gives `Blok A7c`.
 */
function MemberPage({ house }: { house: string }) {
  return (
    <PageFrame
      title={`Blok ${house}`}
      subtitle="Budi Santoso"
      bottom={<MainAction>Terima pembayaran</MainAction>}
    >
      <RowGroup>
        <ListRow title="Buka di atasnya" onClick={() => push(() => <MemberPage house={`${house}b`} />)} />
        <ListRow
          title="Ganti halaman ini"
          onClick={() => replace(() => <MemberPage house={`${house}c`} />)}
        />
      </RowGroup>
    </PageFrame>
  )
}

/**
 * `close` hands the typed name to the `push` that opened this form, which is what `add` in
 * `MembersPage` awaits. The name goes as typed, even when empty.
 */
function MemberForm({ close }: { close: Close<string> }) {
  const [name, setName] = useState('')
  return (
    <PageFrame
      title="Warga baru"
      maxWidth={520}
      bottom={<MainAction onClick={() => close(name)}>Simpan</MainAction>}
    >
      <TextField label="Nama" value={name} onChange={setName} testId="name" />
    </PageFrame>
  )
}
