import { useState } from 'react'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction } from '../../../page/door'
import { ChoiceChipRow } from '../../../page/fields/choice-chips'
import { TextField } from '../../../page/fields/text-field'
import { SaveHint } from '../../../page/rows/notice-card'
import type { Close } from '../../../page/stack/stack'
import { formatPeriodLabel } from '../../../shared/periods'
import type { VivovMember } from '../members'

interface EndMemberDialogProps {
  member: VivovMember
  /** Of a later month whose bill is out: it stays. */
  issuedAhead?: string
  close: Close<void>
}

const stays = 'Bulan ini masih ditagih, bulan depan tidak. Riwayat bayar tetap tersimpan.'

/** A house stands empty or takes part no more; a person can only do the latter. */
export function EndMemberDialog({ member: { id, code, kind }, issuedAhead, close }: EndMemberDialogProps) {
  const isHouse = kind === 'RUMAH'
  const [status, setStatus] = useState<'PINDAH' | 'BERHENTI'>(isHouse ? 'PINDAH' : 'BERHENTI')
  const [note, setNote] = useState('')
  const end = useAction('members', 'end', {
    done: `${code} ditandai ${status === 'PINDAH' ? 'pindah' : 'berhenti'}`,
    then: () => close(),
  })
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
          </SaveHint>
        )
      }
    >
      {isHouse ? `${stays} Bila ada warga baru, pakai "Warga baru".` : stays}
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
