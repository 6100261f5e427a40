/*
 * Shows the state of the update and lets the user change channel, check for a release, and
 * download and install it. A single `update` answer feeds the whole screen, and its `phase`
 * decides which controls can be used and which step the release card shows. Taps go out as actions
 * through the door. Installing is the exception: `start` hands back a version code, and the page
 * itself then installs that version, reports the result and reloads.
 */
import RefreshIcon from 'icon:refresh'
import UpdateIcon from 'icon:system_update_alt'
import { useEffect } from 'react'
import { Button } from '../../../page/buttons/button'
import { installNewVersion } from '../../../page/device'
import { type Answer, useAction, useAnswer } from '../../../page/door'
import { SegmentedChoice } from '../../../page/fields/segmented-choice'
import { PageFrame } from '../../../page/frame/frame'
import { Card } from '../../../page/layout/stacks'
import { Note, Text } from '../../../page/layout/text'
import { NoticeCard } from '../../../page/rows/notice-card'
import { ProgressBar } from '../../../page/rows/progress-bar'
import { SectionHeader } from '../../../page/rows/section-header'
import { formatShortIndonesianDate, padTwo } from '../../../shared/dates'
import { formatDownloadSize } from './download-size'

type Page = Answer<'update', 'page'>

const channels = [
  { value: 'stable', label: 'Stabil' },
  { value: 'beta', label: 'Beta' },
] as const

/**
 * Looked up with the current channel, so a value added to `channels` needs its note here too.
 */
const channelNotes = {
  stable: 'Stabil: versi yang sudah diuji. Disarankan untuk semua toko.',
  beta: 'Beta: versi baru lebih awal untuk toko uji coba. Bisa ada kekurangan kecil.',
}

export function UpdateScreen({ autoStart = false }: { autoStart?: boolean }) {
  const page = useAnswer('update', 'page')
  const { installed, channel, lastCheckAt, phase, info, error, release } = page
  const check = useAction('update', 'check')
  const setChannel = useAction('update', 'setChannel')
  const update = useUpdate()
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    // With `autoStart` the update starts whether or not a feed is there. Otherwise a check runs
    // only when there is no feed yet, and with `false`, where the button passes `true`. The empty
    // dependency list keeps later renders from starting either one again.
    if (autoStart) update()
    else if (!page.hasFeed) check(false)
  }, [])
  // The channel is locked in every phase but `idle`. The check button is left enabled during
  // `checking` as well, where `busy` holds its taps instead.
  return (
    <PageFrame title="Pembaruan aplikasi" testId="update">
      <Text strong>Versi di HP ini: {installed}</Text>
      <SectionHeader title="Jalur pembaruan" />
      <SegmentedChoice
        label="Jalur pembaruan"
        options={channels}
        value={channel}
        onChange={setChannel}
        disabled={phase !== 'idle'}
        testId="update-channel"
      />
      <Note>{channelNotes[channel]}</Note>
      <Button
        icon={<RefreshIcon />}
        busy={phase === 'checking'}
        disabled={phase !== 'idle' && phase !== 'checking'}
        onClick={() => check(true)}
        testId="update-check"
      >
        {phase === 'checking' ? 'Memeriksa…' : 'Periksa pembaruan'}
      </Button>
      {lastCheckAt && <Note>{`Terakhir diperiksa: ${dayOf(lastCheckAt)} ${timeOf(lastCheckAt)}`}</Note>}
      {info && <NoticeCard tone="info">{info}</NoticeCard>}
      {error && <NoticeCard tone="error">{error}</NoticeCard>}
      {release && (
        <Card title={`Versi ${release.version} tersedia`}>
          <Note>
            {[formatDownloadSize(release.size), dayOf(release.releaseDate)].filter(Boolean).join(' · ')}
          </Note>
          {release.isForced && (
            <Text tone="error">Wajib diperbarui: versi di HP ini sudah tidak didukung.</Text>
          )}
          {release.notes && <Text>{release.notes}</Text>}
          <NextStep phase={phase} release={release} failed={error !== undefined} onStart={update} />
        </Card>
      )}
      <Note>
        Data di HP tetap aman: versi baru dipasang di atas aplikasi lama, dan backup dibuat dulu sebelum
        memasang. Jangan hapus aplikasi lama sebelum memasang versi baru — menghapus aplikasi juga menghapus
        datanya.
      </Note>
    </PageFrame>
  )
}

/** The worker downloads, checks and backs up; the page installs. That goes on also when this screen was closed. */
function useUpdate() {
  const start = useAction('update', 'start')
  const tellResult = useAction('update', 'installResult')
  return async () => {
    const versionCode = await start()
    // Compared with `undefined` and not by truthiness, so a code of 0 would still be installed.
    // Without a code nothing is installed and no result is told.
    if (versionCode === undefined) return
    // A rejection counts as `false`, so the result is told in both cases and a failure doesn't end
    // the function early.
    const isInstalled = await installNewVersion(versionCode).catch(() => false)
    await tellResult(isInstalled ? 'ok' : 'failed')
    // Has to come last: a reload ends this page's script, and with it a result that was still
    // being told.
    if (isInstalled) location.reload()
  }
}

interface NextStepProps {
  phase: Page['phase']
  release: NonNullable<Page['release']>
  /**
   * True for any error in the answer, not just one from a download. It changes only the button's
   * label.
   */
  failed: boolean
  onStart: () => void
}

/**
 * Three phases show progress, and the rest, such as `idle` and `checking`, fall through to the
 * start button. Only a download can be cancelled here.
 */
function NextStep({ phase, release: { size, receivedShare, isReady }, failed, onStart }: NextStepProps) {
  const cancel = useAction('update', 'cancel')
  if (phase === 'verifying') return <ProgressBar done={0} label="Memeriksa file…" />
  if (phase === 'installing')
    return (
      <ProgressBar
        done={0}
        label="Memasang versi baru. Aplikasi akan tertutup sebentar, lalu terbuka lagi."
      />
    )
  if (phase === 'downloading') {
    // `receivedShare` is a fraction from 0 to 1, matching `total={1}`. With a size of 20 MB and a
    // share of 0.25 the label reads "5,0 MB dari 20 MB".
    const label = `Mengunduh ${formatDownloadSize(size * receivedShare)} dari ${formatDownloadSize(size)}`
    return (
      <>
        <ProgressBar done={receivedShare} total={1} label={label} />
        <Button onClick={cancel} testId="update-cancel">
          Batal
        </Button>
      </>
    )
  }
  // `isReady` is tested first, so a file that is ready offers "Pasang" even after an error.
  return (
    <Button variant="filled" icon={<UpdateIcon />} onClick={onStart} testId="update-start">
      {isReady ? 'Pasang' : failed ? 'Coba lagi' : 'Unduh & pasang'}
    </Button>
  )
}

/** A feed may name any text as its day. */
const dayOf = (instant: string | null) =>
  instant && !Number.isNaN(Date.parse(instant)) && formatShortIndonesianDate(instant)

/**
 * Uses the device's own time zone: 00:05 UTC reads "07:05" on a phone set to UTC+7.
 */
function timeOf(instant: string): string {
  const at = new Date(instant)
  return `${padTwo(at.getHours())}:${padTwo(at.getMinutes())}`
}
