/*
 * Stops a draft whose opening balance is missing and asks what to do about it. The dialog and the
 * balances screen are pushed one after the other, and the caller waits for a plain yes or no.
 */
import { Button } from '../../../page/buttons/button'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { push } from '../../../page/stack/stack'
import { OpeningBalancesScreen } from '../../cashbook/screens/opening-balances-screen'
import type { Closing } from './closing-screen'

/**
 * Before the group's first report: money that it held already would stand there as a difference, for good. Answers
 * whether the report may go on its way.
 */
export async function settleOpening({ stage, openingIsMissing, canSetOpening }: Closing): Promise<boolean> {
  // A report past its draft goes on without a question, as does one whose opening balance is
  // there.
  if (stage !== 'draft' || !openingIsMissing) return true
  const choice = await push<'enter' | 'go on'>(close => {
    // Shared by both layouts: whoever can't set the balance gets this as the main button, with the
    // same test id, instead of as the second one.
    const goOn = { onClick: () => close('go on'), testId: 'close-no-opening' }
    return (
      <DialogFrame
        title="Saldo awal masih kosong"
        confirmLabel={canSetOpening ? 'Isi saldo awal' : 'Lanjutkan'}
        confirmTestId={canSetOpening ? 'close-enter-opening' : goOn.testId}
        onConfirm={() => close(canSetOpening ? 'enter' : 'go on')}
        otherAction={
          canSetOpening && (
            <Button variant="text" {...goOn}>
              Lanjutkan
            </Button>
          )
        }
        onCancel={close}
      >
        Sesudah laporan pertama, "Saldo awal" tidak bisa diisi lagi. Uang yang sudah ada sebelum memakai
        aplikasi akan tampil di laporan sebagai selisih kas.{' '}
        {canSetOpening ? '' : 'Minta pemilik atau admin mengisinya dulu. '}
        Kalau waktu itu kas kosong, lanjutkan saja.
      </DialogFrame>
    )
  })
  // Entering the balances also answers false, as does a cancelled dialog. The officer comes back
  // to the closing and has to start the step again, now with the new figures before her.
  if (choice === 'enter') await push<void>(close => <OpeningBalancesScreen close={close} />)
  return choice === 'go on'
}
