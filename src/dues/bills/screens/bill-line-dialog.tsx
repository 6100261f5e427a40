/*
 * Two dialogs ask for a text and an amount through one shared form, `LineDialog`. The form keeps
 * what is typed, refuses incomplete input and passes a trimmed text and a positive amount to
 * `onSave`. `NewLineDialog` gives that amount its sign and stores it as a line, while
 * `LateFeeWaiverDialog` asks for the officer's own PIN first and then lowers the fee. Closing
 * hangs on the `then` of each action, not on the press of the confirm button.
 */
import { useState } from 'react'
import { useOwnPinCheck } from '../../../access/screens/own-pin-check'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction } from '../../../page/door'
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { TextField } from '../../../page/fields/text-field'
import type { Close } from '../../../page/stack/stack'

/**
 * `sign` turns the form's positive amount into that of the line: 50000 is stored as 50000 for a
 * charge and as -50000 for a discount. The keys are also the values allowed for the `type` prop.
 */
const newLines = {
  charge: {
    texts: {
      title: 'Tambah baris',
      label: 'Nama baris',
      hint: 'mis. kunci hilang',
      fewestLetters: 1,
      missing: 'Isi nama baris dan nominal',
    },
    kind: 'FEE',
    code: 'FEE:manual',
    sign: 1,
    done: 'Baris ditambahkan',
  },
  discount: {
    texts: {
      title: 'Potongan',
      label: 'Alasan',
      hint: 'mis. kipas rusak 5 hari',
      fewestLetters: 3,
      missing: 'Isi alasan dan nominal',
    },
    kind: 'DISCOUNT',
    code: 'DISCOUNT',
    sign: -1,
    done: 'Potongan ditambahkan',
  },
} as const

interface NewLineDialogProps {
  invoiceId: string
  type: keyof typeof newLines
  close: Close<void>
}

/** What an officer adds to a bill by hand, or takes off it. */
export function NewLineDialog({ invoiceId, type, close }: NewLineDialogProps) {
  const { texts, kind, code, sign, done } = newLines[type]
  const addLine = useAction('bills', 'addLine', { done, then: () => close() })
  return (
    <LineDialog
      texts={texts}
      onSave={(text, amount) =>
        addLine(invoiceId, { kind, code, label: text, note: text, amountIdr: sign * amount })
      }
      busy={addLine.busy}
      close={close}
    />
  )
}

const waiverTexts = {
  title: 'Hapus / kurangi denda',
  label: 'Alasan',
  hint: 'mis. penghuni sakit',
  fewestLetters: 3,
  missing: 'Isi alasan dan nominal',
}

interface LateFeeWaiverDialogProps {
  invoiceId: string
  lateFee: number
  close: Close<void>
}

export function LateFeeWaiverDialog({ invoiceId, lateFee, close }: LateFeeWaiverDialogProps) {
  const confirmOwnPin = useOwnPinCheck()
  const waiveLateFee = useAction('bills', 'waiveLateFee', { done: 'Denda dikurangi', then: () => close() })
  // The PIN comes after the form's own checks, so it is not asked for input that would be refused
  // anyway. Without a confirmed PIN nothing is sent and the dialog stays open. The amount goes out
  // positive, as the part to take off.
  const save = async (reason: string, amount: number) => {
    if (await confirmOwnPin('PIN untuk menghapus denda')) await waiveLateFee(invoiceId, amount, reason)
  }
  return (
    <LineDialog texts={waiverTexts} most={lateFee} onSave={save} busy={waiveLateFee.busy} close={close} />
  )
}

interface LineDialogProps {
  texts: { title: string; label: string; hint: string; fewestLetters: number; missing: string }
  /** The highest amount, which stands in the field from the start. */
  most?: number
  /** The amount is above zero, also for what is taken off a bill. */
  onSave: (text: string, amount: number) => void
  busy: boolean
  close: Close<void>
}

/** Asks for a name or reason and an amount. Stays open with what was typed until it is stored. */
function LineDialog({ texts, most, onSave, busy, close }: LineDialogProps) {
  const [text, setText] = useState('')
  // `most` counts only as the starting value; a later change of the prop moves the limit but not
  // what stands in the field.
  const [amount, setAmount] = useState(most ?? 0)
  // Set by the first refused confirmation and not reset, so errors stay hidden until then and
  // afterwards follow the typing. A missing text is reported before a wrong amount, so one error
  // shows at a time.
  const [refused, setRefused] = useState(false)
  // Spaces around the text do not count: " ab " has two letters and is refused where three are
  // needed.
  const lacksText = text.trim().length < texts.fewestLetters
  // With `most` at 50000, both 0 and 50001 are refused and 50000 passes. Without `most` there is
  // no upper limit.
  const lacksAmount = amount <= 0 || (most !== undefined && amount > most)
  return (
    <DialogFrame
      title={texts.title}
      confirmLabel="Simpan"
      confirmTestId="line-ok"
      onConfirm={() => (lacksText || lacksAmount ? setRefused(true) : onSave(text.trim(), amount))}
      onCancel={close}
      busy={busy}
    >
      <TextField
        label={texts.label}
        hint={texts.hint}
        value={text}
        onChange={setText}
        maxLength={120}
        error={refused && lacksText ? texts.missing : undefined}
        autoFocus
        testId="line-label"
      />
      <RupiahAmountField
        label="Nominal"
        value={amount}
        onChange={setAmount}
        error={refused && lacksAmount && !lacksText ? texts.missing : undefined}
        testId="line-amount"
      />
    </DialogFrame>
  )
}
