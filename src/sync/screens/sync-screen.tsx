/*
 * Draws the sync page from one answer, status, and picks one of several views by it. A barrier
 * comes first, then a restored backup that needs a code, then whether sync is enabled. The views
 * hold no state of their own: their buttons run actions of the sync door, and the next status
 * decides what is shown. Actions that stop sharing or start a new group ask for confirmation
 * first. Those who may not manage sync get a note in place of the managing buttons.
 */
import AddIcon from 'icon:add'
import SyncIcon from 'icon:sync'
import { Button, ButtonRow } from '../../page/buttons/button'
import { DialogFrame } from '../../page/dialogs/dialog-frame'
import { askTextDialog, confirmDialog } from '../../page/dialogs/dialogs'
import { type Answer, useAction, useAnswer } from '../../page/door'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { Card, Stack } from '../../page/layout/stacks'
import { Heading, Note, Text } from '../../page/layout/text'
import { BarrierNotice } from '../../page/rows/barrier-notice'
import { NoticeCard } from '../../page/rows/notice-card'
import { RowBlock, RowGroup } from '../../page/rows/row-group'
import { LabelValueRow } from '../../page/rows/value-rows'
import { push } from '../../page/stack/stack'
import { formatShortDateTime } from '../../shared/dates'
import { formatGroupedInt } from '../../shared/money'

type Status = Answer<'sync', 'status'>

/**
 * Spread into the frame of each view, so that title, width and test id stay the same when the
 * status moves from one view to another.
 */
const page = { title: 'Sinkronisasi', maxWidth: 520, testId: 'sync' }

export const openSync = () => push(() => <SyncScreen />)

/** Whether this phone shares its books with the group's other phones, and how that goes. */
export function SyncScreen() {
  // The whole status is handed on to the chosen view, so a change in pending rows or in the last
  // error redraws it without a second question to the door.
  const status = useAnswer('sync', 'status')
  if (status.barrier) {
    return (
      <PageFrame {...page}>
        <BarrierNotice barrier={status.barrier} title="Belum bisa dipakai bersama di beberapa HP." />
      </PageFrame>
    )
  }
  // Must come before the test of enabled. A backup carries the settings of the phone it was made
  // on, so its books may say enabled although the server does not know this phone; the ordinary
  // view would then offer a sync that ends in CODE_REQUIRED.
  if (status.needsCode) return <CameAsBackup {...status} />
  return status.settings.enabled ? <SwitchedOn {...status} /> : <SwitchedOff {...status} />
}

const AskTheOwner = () => <Note>Hanya pemilik atau admin yang bisa mengatur sinkronisasi.</Note>

/**
 * The warning about one phone depends on deviceId. Registering fills it in and switching off
 * leaves it, so a phone that was switched on before can be switched on again without being sent
 * through the steps for a newcomer.
 */
function SwitchedOff({ settings, canManage }: Status) {
  const switchOn = useAction('sync', 'switchOn')
  return (
    <PageFrame
      {...page}
      bottom={
        canManage && (
          <MainAction icon={<SyncIcon />} busy={switchOn.busy} onClick={() => switchOn()} testId="sync-on">
            Nyalakan
          </MainAction>
        )
      }
    >
      <NoticeCard tone="info" title="Sinkronisasi mati">
        Yang dicatat di sini hanya tersimpan di HP ini.
      </NoticeCard>
      <Text>
        Dengan sinkronisasi, beberapa pengurus memakai satu buku yang sama dari HP masing-masing. Semua tetap
        bisa bekerja tanpa internet; datanya disamakan lewat server begitu HP tersambung.
      </Text>
      {canManage ? settings.deviceId === null && <OnOnePhoneOnly /> : <AskTheOwner />}
    </PageFrame>
  )
}

/** Two phones that are both switched on become two groups at the server, and never see each other's payments. */
const OnOnePhoneOnly = () => (
  <>
    <NoticeCard tone="warning" title="Nyalakan di satu HP saja" testId="sync-one-phone">
      HP pengurus lain ikut dengan kode dari HP itu. Kalau dinyalakan sendiri-sendiri, catatannya tidak pernah
      menjadi satu.
    </NoticeCard>
    <Card title="Sudah menyala di HP pengurus lain?">
      <Text>Jangan nyalakan di sini. Supaya HP ini ikut:</Text>
      <Text>1. Di HP itu, buka Pengaturan → Cadangan. Buat backup baru, lalu kirim filenya ke HP ini.</Text>
      <Text>
        2. Di HP ini, buka Pengaturan → Cadangan → Pulihkan dari file. Isi HP ini diganti: catatan yang hanya
        ada di sini harus dicatat lagi.
      </Text>
      <Text>3. Buka Sinkronisasi di HP ini, lalu masukkan kode dari HP itu.</Text>
    </Card>
  </>
)

/**
 * Everyone may start a sync here, but only those with canManage can add a phone or switch off. The
 * last error and the skipped rows are shown independently of each other, so both notices can stand
 * on the page at once.
 */
function SwitchedOn({ settings, pending, canManage }: Status) {
  const { deviceCode, lastPullAt, lastError, lastSkipped } = settings
  const syncNow = useAction('sync', 'now', {
    // Says that the books are equal only if that is true after the run. With no error but 3 rows
    // still pending it gives undefined, and no such claim is made.
    done: after =>
      after.settings.lastError || after.pending > 0 ? undefined : 'Data sudah sama dengan server',
  })
  return (
    <PageFrame
      {...page}
      bottom={
        <MainAction icon={<SyncIcon />} busy={syncNow.busy} onClick={() => syncNow()} testId="sync-now">
          Sinkronkan sekarang
        </MainAction>
      }
    >
      {lastError && (
        <NoticeCard tone="warning" title="Sinkron terakhir belum berhasil" testId="sync-error">
          {lastError.message} Data tetap tersimpan di HP ini.
        </NoticeCard>
      )}
      <RowGroup>
        <RowBlock>
          <LabelValueRow label="Kode HP ini" value={deviceCode ?? '-'} testId="sync-device" />
          <LabelValueRow
            label="Sinkron terakhir"
            value={lastPullAt ? formatShortDateTime(lastPullAt) : 'Belum pernah'}
          />
          <LabelValueRow
            label="Menunggu dikirim"
            value={pending > 0 ? `${formatGroupedInt(pending)} data` : 'Tidak ada'}
            tone={pending > 0 ? undefined : 'success'}
            testId="sync-pending"
          />
        </RowBlock>
      </RowGroup>
      {lastSkipped > 0 && (
        <NoticeCard tone="info" title={`${formatGroupedInt(lastSkipped)} data dilewati`}>
          Data itu belum bisa dibaca oleh aplikasi di HP ini. Perbarui aplikasinya.
        </NoticeCard>
      )}
      {canManage ? (
        <Management nothingWaits={pending === 0} />
      ) : (
        <Note>Menambah HP? Kunci HP ini, lalu pemilik atau admin masuk di sini dengan PIN-nya.</Note>
      )}
    </PageFrame>
  )
}

/**
 * Takes only whether the outbox is empty. The add button follows the same rule as createJoinCode,
 * which refuses while rows wait; disabling it here, with a note, tells the user beforehand what
 * the action would otherwise answer with an error.
 */
function Management({ nothingWaits }: { nothingWaits: boolean }) {
  // The action's result is the code itself, which goes straight into the dialog. It is not kept in
  // any state, so closing the dialog means asking for a new one.
  const addPhone = useAction('sync', 'joinCode', { then: showJoinCode })
  const switchOff = useAction('sync', 'switchOff')
  // Switching off only clears the enabled flag and setting. The device code stays, which is why
  // the text can promise that nothing on the phone is deleted.
  const askToSwitchOff = async () => {
    const body = 'HP ini berhenti mengirim dan menerima data. Yang sudah ada di HP ini tidak dihapus.'
    if (await confirmDialog('Matikan sinkronisasi?', 'Matikan', { body, destructive: true })) switchOff()
  }
  return (
    <>
      <ButtonRow>
        <Button
          icon={<AddIcon />}
          disabled={!nothingWaits}
          busy={addPhone.busy}
          onClick={() => addPhone()}
          testId="sync-add"
        >
          Tambah HP
        </Button>
        <Button destructive busy={switchOff.busy} onClick={askToSwitchOff} testId="sync-off">
          Matikan
        </Button>
      </ButtonRow>
      {!nothingWaits && <Note>HP lain bisa ditambahkan sesudah semua data terkirim.</Note>}
    </>
  )
}

/**
 * Splits the code after the fourth digit to make it easier to read out: "12345678" is shown as
 * "1234 5678". Confirming and cancelling both just close, since the code has already been issued
 * by then.
 */
const showJoinCode = (code: string) =>
  push<void>(close => (
    <DialogFrame
      title="Kode untuk HP lain"
      confirmLabel="Selesai"
      cancelLabel={null}
      onConfirm={close}
      onCancel={close}
    >
      <Stack centered>
        <Heading size="large" level={3} testId="sync-join-code">
          {code.slice(0, 4)} {code.slice(4)}
        </Heading>
      </Stack>
      <Text>Di HP yang baru, pilih "Gabung ke toko yang sudah ada", lalu ketik kode ini.</Text>
      <Text>
        HP yang sudah berisi kelompok: pulihkan dulu backup baru dari HP ini di sana, lalu buka Sinkronisasi.
      </Text>
      <Note>
        Berlaku 10 menit, untuk satu HP. HP itu mendapat semua data kelompok: berikan hanya kepada pengurus.
      </Note>
    </DialogFrame>
  ))

/**
 * Offers two ways out that exclude each other: a code takes the books back to their old group, and
 * a new start cuts them loose from it. Without canManage both buttons are missing, and the note
 * says who can help.
 */
function CameAsBackup({ canManage }: Status) {
  const rejoin = useAction('sync', 'rejoin')
  const startNewGroup = useAction('sync', 'startNewGroup')
  const askForCode = async () => {
    const body = 'Di HP pengurus lain, buka Sinkronisasi, lalu tekan Tambah HP.'
    const code = await askTextDialog('Sambungkan lagi', 'Gabung', {
      body,
      label: 'Kode dari HP lain',
      kind: 'digits',
      max: 9,
    })
    // A dialog that is cancelled or left empty gives no code, and then nothing is sent. Whether
    // the code belongs to the group of these books is checked later, by rejoinGroup.
    if (code) rejoin(code)
  }
  // Asks first because the way back is closed afterwards: startNewGroup stores a new group, sets
  // the cursor to 0 and queues each row for it, so the phones of the old group no longer share
  // with this one.
  const askToStartAnew = async () => {
    const body =
      'Data di HP ini dikirim ke server sebagai kelompok baru. HP lain yang masih memakai kelompok lama tidak ikut, dan catatannya tidak akan masuk ke sini.'
    if (await confirmDialog('Mulai sinkronisasi baru?', 'Mulai baru', { body, destructive: true }))
      startNewGroup()
  }
  return (
    <PageFrame
      {...page}
      bottom={
        canManage && (
          <>
            <MainAction busy={rejoin.busy} onClick={askForCode} testId="sync-rejoin">
              Masukkan kode
            </MainAction>
            <Button variant="text" busy={startNewGroup.busy} onClick={askToStartAnew} testId="sync-new-group">
              Tidak ada HP lain
            </Button>
          </>
        )
      }
    >
      <NoticeCard tone="warning" title="HP ini belum tersambung ke kelompok">
        Data ini pernah disinkronkan, tetapi server belum mengenal HP ini. Itu terjadi sesudah cadangan
        dipulihkan di HP lain.
      </NoticeCard>
      <Text>
        Minta kode dari HP pengurus lain untuk menyambungkannya. Yang dicatat di sini tetap tersimpan.
      </Text>
      {!canManage && <AskTheOwner />}
    </PageFrame>
  )
}
