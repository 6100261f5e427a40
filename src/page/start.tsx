import { type ReactNode, startTransition } from 'react'
import { createRoot } from 'react-dom/client'
import { claimStorage, takeOverStorage } from '../platform/tab-lock'
import { errorMessageText } from '../shared/errors'
import { answers, refreshAnswers } from './door'
import { installGlobalErrorHooks, recordError } from './fault-record'
import { line, openLine } from './line'
import { isSaving } from './stack/stack'
import { StopPage } from './stop-page'

/** Starts the worker and shows the program; where that can't be, says why and what to do. */
export function startProgram(openWorker: (name: string) => Worker, program: ReactNode): void {
  const place = document.getElementById('root')
  if (!place) return // index.html has said why the program can't run in this browser
  const root = createRoot(place, {
    onCaughtError: error => recordError(error, 'screen'),
    onUncaughtError(error) {
      recordError(error, 'screen')
      // React leaves nothing on screen. The worker stays: it still has to note the error.
      if (shown === program) show(<BrokenDown reason={errorMessageText(error)} />)
    },
  })
  let shown: ReactNode
  let worker: Worker | undefined

  // In a transition, so that the splash stays until the first answer is there.
  function show(page: ReactNode): void {
    shown = page
    startTransition(() => root.render(page))
  }

  function stop(page: ReactNode): void {
    worker?.terminate()
    worker = undefined
    show(page)
  }

  const showOpenElsewhere = () => stop(<OpenElsewhere onTakeOver={() => start(takeOverStorage)} />)

  async function start(claim: typeof claimStorage | typeof takeOverStorage): Promise<void> {
    if ((await claim(showOpenElsewhere)) === false) return showOpenElsewhere()
    const name = `lumeka-${crypto.randomUUID()}`
    const started = openWorker(name)
    worker = started
    answers.clear()
    openLine(started, name, {
      changed: refreshAnswers,
      stopped: reason => worker === started && stop(<BrokenDown reason={reason} wasSaving={isSaving()} />),
    })
    if (document.hidden) line().tellInView(false) // opened behind another tab
    show(program)
  }

  installGlobalErrorHooks()
  document.addEventListener('visibilitychange', () => worker && line().tellInView(!document.hidden))
  start(claimStorage)
}

const OpenElsewhere = ({ onTakeOver }: { onTakeOver: () => void }) => (
  <StopPage
    title="Aplikasi sudah terbuka di tab atau aplikasi lain"
    text="Supaya catatan uang tidak tertukar, hanya satu yang bisa dipakai. Yang belum disimpan di tab atau aplikasi lain akan hilang."
    action="Pakai di sini"
    onAction={onTakeOver}
  />
)

/** Of what is on its way when the worker ends nobody knows, and whoever fills it in again may book it twice. */
const UNSURE = 'Catatan terakhir mungkin belum tersimpan. Periksa dulu sebelum mengisinya lagi.'

const BrokenDown = ({ reason, wasSaving }: { reason: string; wasSaving?: boolean }) => (
  <StopPage
    title="Aplikasi berhenti"
    text={`Data yang sudah disimpan tetap aman.${wasSaving ? ` ${UNSURE}` : ''}`}
    detail={reason}
    action="Buka lagi"
    onAction={() => location.reload()}
  />
)
