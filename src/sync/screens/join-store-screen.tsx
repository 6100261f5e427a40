/*
 * Turns one answer, joinProgress, into the stages of joining. A barrier comes first and leaves
 * only an explanation. Otherwise the presence of close decides: with it the user types a code,
 * which goes to the join action and then close is called; without it the screen shows how far the
 * download is. That second view takes cursor, last and lastError from the same answer, and can end
 * the join through cancelJoin.
 */
import DevicesIcon from 'icon:devices'
import { useState } from 'react'
import { Button } from '../../page/buttons/button'
import { confirmDialog } from '../../page/dialogs/dialogs'
import { type Answer, useAction, useAnswer } from '../../page/door'
import { TextField } from '../../page/fields/text-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { Emblem, Form, Stack } from '../../page/layout/stacks'
import { Heading, Text } from '../../page/layout/text'
import { BarrierNotice } from '../../page/rows/barrier-notice'
import { NoticeCard } from '../../page/rows/notice-card'
import { ProgressBar } from '../../page/rows/progress-bar'
import { formatGroupedInt } from '../../shared/money'

const TITLE = 'Gabung ke kelompok'

/** Brings a group's books to a new phone. While they arrive it stands in the place of the welcome screen. */
export function JoinStoreScreen({ close }: { close?: () => void }) {
  const progress = useAnswer('sync', 'joinProgress')
  // Tested before the choice below, so that neither the code field nor the progress bar appears on
  // a phone that cannot join.
  if (progress.barrier) {
    return (
      <PageFrame title={TITLE} maxWidth={520}>
        <BarrierNotice barrier={progress.barrier} title="Belum bisa bergabung dengan HP lain." />
        <Text>Untuk pindah dari HP lama, kembali lalu pilih "Pulihkan dari file".</Text>
      </PageFrame>
    )
  }
  return close ? <CodeForm close={close} /> : <Fetching {...progress} />
}

function CodeForm({ close }: { close: () => void }) {
  // Kept as text, just as typed. The other phone shows the eight digits as two halves, so the
  // field takes nine characters: "1234 5678" fits with its space.
  const [code, setCode] = useState('')
  const join = useAction('sync', 'join', { then: close })
  return (
    <PageFrame
      title={TITLE}
      maxWidth={520}
      bottom={
        <MainAction busy={join.busy} onClick={() => join(code)} testId="join-go">
          Gabung
        </MainAction>
      }
    >
      <Text>
        Di HP yang sudah berisi data kelompok, buka Pengaturan → Sinkronisasi, lalu tekan Tambah HP. Ketik
        kodenya di sini.
      </Text>
      <Form onSubmit={() => join(code)}>
        <TextField
          label="Kode dari HP lain"
          hint="8 angka"
          kind="digits"
          maxLength={9}
          value={code}
          onChange={setCode}
          autoFocus
          testId="join-code"
        />
      </Form>
    </PageFrame>
  )
}

/**
 * An error only adds a notice: the bar and the cancel button stay, because the cursor still tells
 * where the download goes on.
 */
function Fetching({ cursor, last, lastError }: Answer<'sync', 'joinProgress'>) {
  const cancel = useAction('sync', 'cancelJoin')
  const askToCancel = async () => {
    const body = 'Data yang sudah diambil dihapus dari HP ini. Data di HP lain tetap utuh.'
    const options = { body, destructive: true, cancelLabel: 'Lanjutkan' }
    // Cancelling throws away what was fetched so far, so the action runs only after a yes.
    if (await confirmDialog('Batal bergabung?', 'Ya, batal', options)) cancel()
  }
  // After a restart the phone knows where it is, but not yet how far the books go.
  const total = last > 0 ? last : undefined
  // With cursor 500 and last 640 the label counts 500 of 640. While last is 0 the total is
  // undefined, and the label speaks of reaching the server instead of showing "0 of 0".
  const label = total
    ? `${formatGroupedInt(cursor)} dari ${formatGroupedInt(total)} data`
    : 'Menghubungi server…'
  return (
    <PageFrame
      title={TITLE}
      maxWidth={520}
      bottom={
        <Button busy={cancel.busy} onClick={askToCancel} testId="join-cancel">
          Batal
        </Button>
      }
    >
      <Stack centered>
        <Emblem icon={<DevicesIcon />} />
        <Heading>Mengambil data kelompok</Heading>
        <Text centered>Biarkan aplikasi tetap terbuka. Kalau terputus, nanti dilanjutkan sendiri.</Text>
      </Stack>
      <ProgressBar done={cursor} total={total} label={label} testId="join-progress" />
      {lastError && (
        <NoticeCard tone="warning" title="Terhenti, sebentar lagi dicoba lagi" testId="join-error">
          {lastError.message}
        </NoticeCard>
      )}
    </PageFrame>
  )
}
