import { FILE_COMES_WITHIN_MS } from '../../platform/pickers'
import { DialogFrame } from '../dialogs/dialog-frame'
import { push } from '../stack/stack'

// A camera takes much memory, and a cheap phone may end the program below it. Then nothing of the page is left to tell
// that a form is gone, but a mark: whose photo was on its way.
const MARK = 'photo-on-its-way'

let officer: string | undefined
let newest = new AbortController()

/** Marks that a photo is on its way, until it is there or the person has come back without one. */
export async function markUntil<Result>(photo: Promise<Result>): Promise<Result> {
  newest.abort() // its end must not take away the mark of this one
  const waiting = new AbortController()
  const { signal } = waiting
  newest = waiting
  const unmark = () => signal.aborted || setMark(undefined)
  const unmarkIfBack = () => document.hasFocus() && unmark()
  // Not every browser tells that the picker was left.
  window.addEventListener('focus', () => setTimeout(unmarkIfBack, FILE_COMES_WITHIN_MS), { signal })
  window.addEventListener('pagehide', unmark, { signal }) // whoever loads the program anew knows it
  setMark(officer)
  try {
    return await photo
  } finally {
    unmark()
    waiting.abort()
  }
}

/** For whoever has just signed in: tells once that the phone has ended the program while a photo of theirs was on its way. */
export function tellOfLostPhoto(userId: string | undefined): void {
  officer = userId
  if (!officer || readMark() !== officer) return
  setMark(undefined)
  push<void>(close => (
    <DialogFrame
      confirmLabel="Tutup"
      cancelLabel={null}
      onConfirm={close}
      onCancel={close}
      testId="photo-lost"
    >
      HP menutup aplikasi selagi kamera atau galeri terbuka. Foto tadi, dan isian yang belum disimpan, hilang.
      Foto dulu dengan kamera HP, lalu pilih "Dari galeri".
    </DialogFrame>
  ))
}

/** Browsers may refuse this storage, or have no room in it: then nobody is told. */
function setMark(userId: string | undefined): void {
  try {
    if (userId) localStorage.setItem(MARK, userId)
    else localStorage.removeItem(MARK)
  } catch {}
}

function readMark(): string | null {
  try {
    return localStorage.getItem(MARK)
  } catch {
    return null
  }
}
