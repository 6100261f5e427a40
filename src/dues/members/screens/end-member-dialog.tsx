/*
 * Ends a membership after telling the officer what follows from it. The text is put together from
 * `ending`, which the opener hands in, and from the member's part in an arisan, which is asked for
 * here. Status and note live in the dialog until confirmed, then go with the id to the `end`
 * action, which closes the dialog when it succeeds.
 */
import { useState } from 'react'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { type Answer, useAction, useAnswer } from '../../../page/door'
import { ChoiceChipRow } from '../../../page/fields/choice-chips'
import { TextField } from '../../../page/fields/text-field'
import { Text } from '../../../page/layout/text'
import { SaveHint } from '../../../page/rows/notice-card'
import type { Close } from '../../../page/stack/stack'
import { formatRupiah } from '../../../shared/money'
import { formatPeriodLabel } from '../../../shared/periods'
import { joinSentences } from '../../../shared/text'
import type { VivovMember } from '../members'

interface EndMemberDialogProps {
  member: VivovMember
  /** The group bills months. */
  isBilledMonthly: boolean
  /**
   * The detail answer can lack `ending`, so whoever opens the dialog has to check for it first.
   */
  ending: NonNullable<Answer<'members', 'detail'>['ending']>
  close: Close<void>
}

/** A circle goes on with whoever began it. In a house the pencil would change who lives there. */
function describeArisanPart({ isDrawn, hasWon }: NonNullable<Answer<'arisan', 'partOf'>>, isHouse: boolean) {
  // Tested first, because somebody who has won waits for no further turn: neither the draw nor a
  // replacement is mentioned then.
  if (hasWon) return 'Bagiannya di arisan tetap ditagih sampai putaran terakhir.'
  // For a person who hasn't won in a drawn circle the text says "ikut dikocok" and adds the advice
  // about a replacement. A house gets the first sentence alone.
  const turn = isDrawn ? 'ikut dikocok' : 'mendapat giliran'
  return joinSentences(
    `Bagiannya di arisan tetap ditagih dan ${turn} sampai putaran terakhir.`,
    !isHouse && 'Ada penggantinya? Batal, lalu ganti nama dan nomornya lewat tombol pensil.',
  )
}

/** A house stands empty or takes part no more; a person can only do the latter. */
export function EndMemberDialog({
  member: { id, code, kind },
  isBilledMonthly,
  ending: { isBilledThisMonth, issuedAhead, hasPaidAhead, emptyHouses },
  close,
}: EndMemberDialogProps) {
  const isHouse = kind === 'RUMAH'
  // May be empty. Then the arisan sentence is left out and the sentence about this month's bill is
  // shown in any case.
  const arisanPart = useAnswer('arisan', 'partOf', id)
  // The chips that change this are shown for a house alone, so for a person it stays at BERHENTI.
  const [status, setStatus] = useState<'PINDAH' | 'BERHENTI'>(isHouse ? 'PINDAH' : 'BERHENTI')
  const [note, setNote] = useState('')
  // The message follows the chosen status: a house with code A1 and PINDAH gives "A1 ditandai
  // pindah".
  const end = useAction('members', 'end', {
    done: `${code} ditandai ${status === 'PINDAH' ? 'pindah' : 'berhenti'}`,
    then: () => close(),
  })
  // The sentence about monthly bills drops out in one case: the group doesn't bill months and the
  // member has an arisan part. The advice on returning money sits inside the hint about bills
  // issued ahead, so `hasPaidAhead` shows nothing without `issuedAhead`.
  return (
    <DialogFrame
      title={isHouse ? 'Rumah pindah' : 'Berhenti jadi anggota'}
      confirmLabel="Simpan"
      confirmTestId="member-end-ok"
      onConfirm={() => end(id, status, note)}
      onCancel={close}
      busy={end.busy}
      hint={
        issuedAhead && (
          <SaveHint tone="info">
            Tagihan sampai {formatPeriodLabel(issuedAhead)} sudah terbit dan tidak berubah.
            {hasPaidAhead &&
              ' Uangnya diminta kembali? Batalkan pembayaran tiap bulannya, jangan catat "Uang keluar".'}
          </SaveHint>
        )
      }
    >
      <Text>
        {joinSentences(
          (isBilledMonthly || !arisanPart) &&
            (isBilledThisMonth
              ? 'Bulan ini masih ditagih, bulan depan tidak.'
              : 'Bulan ini dan seterusnya tidak ditagih.'),
          arisanPart && describeArisanPart(arisanPart, isHouse),
          'Riwayat bayar tetap tersimpan.',
          isHouse && 'Bila ada warga baru, pakai "Warga baru".',
        )}
      </Text>
      {emptyHouses && (
        <Text>
          {`Rumah kosong tetap bayar ${formatRupiah(emptyHouses.price)}? Batalkan, lalu pilih golongan "${emptyHouses.className}" lewat tombol pensil.`}
        </Text>
      )}
      {isHouse && (
        <ChoiceChipRow
          label="Status"
          options={[
            { value: 'PINDAH', label: 'Pindah' },
            { value: 'BERHENTI', label: 'Tidak ikut vivov' },
          ]}
          value={status}
          onChange={setStatus}
          testId="member-end-status"
        />
      )}
      <TextField
        label="Catatan (boleh kosong)"
        value={note}
        onChange={setNote}
        lines={2}
        testId="member-end-note"
      />
    </DialogFrame>
  )
}
