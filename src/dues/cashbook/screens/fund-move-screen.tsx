/*
 * Moves a share from one fund to another, with a reason, and brings in the chair only when the
 * move is refused for lack of approval. The first try goes out without credentials. If it fails
 * with `APPROVAL_REQUIRED`, the same input is tried again from the chair's dialog; the screen
 * closes once a move succeeds.
 */
import MoveIcon from 'icon:swap_horiz'
import { useState } from 'react'
import { askKetuaApproval } from '../../../page/dialogs/approval'
import { useAction, useAnswer } from '../../../page/door'
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import { showErrorSnackbar } from '../../../page/messages/messages'
import type { Close } from '../../../page/stack/stack'
import { AppError, newInvalidError } from '../../../shared/errors'
import { formatRupiah } from '../../../shared/money'
import { ChoiceSection, choiceAmong, GivingPlace, placeOptions } from './choice-section'

/** Gives a part of one fund to another; the money itself stays where it is. */
export function FundMoveScreen({ close }: { close: Close<void> }) {
  const { funds } = useAnswer('cashbook', 'moneyForm')
  const [fromId, setFrom] = useState<string | null>(null)
  const [chosenTo, setTo] = useState<string | null>(null)
  const [amount, setAmount] = useState(0)
  const [reason, setReason] = useState('')

  // The source is left out of the targets, so a fund can't be moved to itself. With funds A and B,
  // choosing A as the source leaves only B, which then counts as chosen without a tap.
  const targets = placeOptions(funds, fromId)
  // Derived at each render rather than stored: when the source becomes the fund chosen as target,
  // the target falls away by itself.
  const toId = choiceAmong(targets, chosenTo)
  const input = { fromId: fromId ?? '', toId: toId ?? '', amount, reason }
  // Uses `move`, which is declared below. That works because this runs only after a move has
  // failed, when `move` exists.
  const askChair = (): Promise<boolean> =>
    askKetuaApproval(
      `Saldo pos dana asal tidak cukup. Ketua menyetujui pindah ${formatRupiah(amount)}.`,
      credentials => move.attempt({ ...input, credentials }),
    )
  const move = useAction('cashbook', 'moveFunds', {
    done: 'Pos dana dipindah',
    then: () => close(),
    // Gives `true` only for the refusal handled here; other errors give `false`. The dialog is
    // opened but not waited for.
    failed: error => {
      const needsChair = error instanceof AppError && error.code === 'APPROVAL_REQUIRED'
      if (needsChair) askChair()
      return needsChair
    },
  })
  // Only the two funds are tested here, not the amount or the reason.
  const save = () => {
    if (fromId && toId) move(input)
    else showErrorSnackbar(newInvalidError('Pilih pos dana asal dan tujuan'))
  }

  return (
    <PageFrame
      title="Pindah pos dana"
      testId="move-form"
      bottom={
        <MainAction icon={<MoveIcon />} busy={move.busy} onClick={save} testId="move-save">
          Pindahkan
        </MainAction>
      }
    >
      <GivingPlace
        title="Dari"
        places={funds}
        value={fromId}
        onChange={setFrom}
        testId="move-from"
        balanceTestId="move-balance"
      />
      <ChoiceSection title="Ke" options={targets} value={toId} onChange={setTo} testId="move-to" />
      <RupiahAmountField label="Jumlah" value={amount} onChange={setAmount} testId="move-amount" />
      <TextField
        label="Alasan"
        hint="mis. Tambahan santunan duka"
        value={reason}
        onChange={setReason}
        testId="move-reason"
      />
      <Note>Uang tidak pindah tempat. Hanya bagiannya yang berubah, dan alasannya tampil di laporan.</Note>
    </PageFrame>
  )
}
