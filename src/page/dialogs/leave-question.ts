import { hideMessage } from '../messages/messages'
import { confirmDialog } from './dialogs'

/** Asks whoever is about to leave a form that was filled in and isn't saved yet. */
export function askToLeave(isBeingSaved: boolean) {
  if (isBeingSaved)
    return confirmDialog('Masih disimpan…', 'Keluar', {
      body: 'Tunggu sebentar. Keluar sekarang tidak membatalkannya.',
      cancelLabel: 'Tunggu',
      confirmTestId: 'leave-ok',
    })
  hideMessage('undo') // nothing may be saved behind the question
  return confirmDialog('Buang isian ini?', 'Buang', {
    body: 'Yang sudah diisi belum disimpan.',
    cancelLabel: 'Lanjut isi',
    confirmTestId: 'discard-ok',
    destructive: true,
  })
}
