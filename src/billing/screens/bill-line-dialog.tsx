/*
 * Asks in one dialog for a text and a rupiah amount, for three purposes that differ in their
 * wording and in how long the text must be. The caller's `push` puts the dialog up, and confirming
 * hands the trimmed text and the amount back through `close`. Nothing is saved here: what the line
 * becomes, and with which sign, is up to the caller.
 */
import { useState } from 'react'
import { DialogFrame } from '../../page/dialog-frame'
import { RupiahAmountField } from '../../page/fields/amount-field'
import { TextField } from '../../page/fields/text-field'
import { type Close, push } from '../../page/stack'

const purposes = {
  charge: {
    title: 'Tambah baris',
    label: 'Nama baris',
    hint: 'mis. kunci hilang',
    fewestLetters: 1,
    missing: 'Isi nama baris dan nominal',
  },
  discount: {
    title: 'Potongan',
    label: 'Alasan',
    hint: 'mis. kipas rusak 5 hari',
    fewestLetters: 3,
    missing: 'Isi alasan dan nominal',
  },
  lateFeeWaiver: {
    title: 'Hapus / kurangi denda',
    label: 'Alasan',
    hint: 'mis. penghuni sakit',
    fewestLetters: 3,
    missing: 'Isi alasan dan nominal',
  },
} as const

interface TypedLine {
  text: string
  /** Above zero, also for what is taken off a bill. */
  amount: number
}

interface BillLineDialogProps {
  purpose: keyof typeof purposes
  /** The highest amount, which stands in the field from the start. */
  most?: number
  close: Close<TypedLine>
}

/** Asks for a name or reason and an amount; none when it was left. */
export const askBillLine = (purpose: BillLineDialogProps['purpose'], most?: number) =>
  push<TypedLine>(close => <BillLineDialog purpose={purpose} most={most} close={close} />)

function BillLineDialog({ purpose, most = Number.POSITIVE_INFINITY, close }: BillLineDialogProps) {
  const { title, label, hint, fewestLetters, missing } = purposes[purpose]
  const [text, setText] = useState('')
  // Infinity stands for no limit and can't be shown as an amount, so the field then starts at 0.
  // With a limit of 50000 it starts at 50000.
  const [amount, setAmount] = useState(Number.isFinite(most) ? most : 0)
  // Set by the first refused confirmation and not reset. The message also depends on `complete`,
  // so it goes once the input is right and returns if that is spoilt again.
  const [refused, setRefused] = useState(false)
  const complete = text.trim().length >= fewestLetters && amount > 0 && amount <= most
  return (
    <DialogFrame
      title={title}
      confirmLabel="Simpan"
      confirmTestId="line-ok"
      onConfirm={() => (complete ? close({ text: text.trim(), amount }) : setRefused(true))}
      onCancel={close}
    >
      <TextField
        label={label}
        hint={hint}
        value={text}
        onChange={setText}
        maxLength={120}
        autoFocus
        testId="line-label"
      />
      <RupiahAmountField
        label="Nominal"
        value={amount}
        onChange={setAmount}
        error={refused && !complete ? missing : undefined}
        testId="line-amount"
      />
    </DialogFrame>
  )
}
