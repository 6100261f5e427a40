import { useState } from 'react'
import { copyText } from '../clipboard'
import { TextField, type TextFieldProps } from '../fields/text-field'
import { Note, Text } from '../layout/text'
import { type Close, push } from '../stack/stack'
import { DialogFrame } from './dialog-frame'

interface ConfirmOptions {
  body?: string
  /** Marks a step that takes something away. */
  destructive?: boolean
  cancelLabel?: string
  confirmTestId?: string
}

/** Asks before something is done; true only for the confirm button. */
export async function confirmDialog(title: string, confirmLabel: string, options: ConfirmOptions = {}) {
  const confirmed = await push<true>(close => (
    <DialogFrame
      title={title}
      confirmLabel={confirmLabel}
      confirmTestId={options.confirmTestId ?? 'confirm-ok'}
      destructive={options.destructive}
      cancelLabel={options.cancelLabel}
      onConfirm={() => close(true)}
      onCancel={close}
    >
      {options.body}
    </DialogFrame>
  ))
  return confirmed === true
}

interface AskTextOptions {
  body?: string
  label: string
  /** An example in the empty field. */
  hint?: string
  initial?: string
  kind?: TextFieldProps['kind']
  /** Fewer letters, blanks at both ends left out, are not taken. */
  min?: number
  max?: number
  /** Marks a step that takes something away. */
  destructive?: boolean
  confirmTestId?: string
}

/** Asks for one text; gives it as typed, or none. */
export function askTextDialog(title: string, confirmLabel: string, options: AskTextOptions) {
  return push<string>(close => (
    <AskTextDialog title={title} confirmLabel={confirmLabel} {...options} close={close} />
  ))
}

type AskReasonOptions = Partial<AskTextOptions>

/** Asks why, before a step that others will ask about; gives the reason without blanks at its ends, or none. */
export async function askReason(title: string, confirmLabel: string, options: AskReasonOptions = {}) {
  const reason = await askTextDialog(title, confirmLabel, { label: 'Alasan', min: 3, ...options })
  return reason?.trim()
}

interface AskTextDialogProps extends AskTextOptions {
  title: string
  confirmLabel: string
  close: Close<string>
}

function AskTextDialog({ title, confirmLabel, body, min = 0, max, close, ...field }: AskTextDialogProps) {
  const [text, setText] = useState(field.initial ?? '')
  const [refused, setRefused] = useState(false)
  const tooShort = text.trim().length < min
  return (
    <DialogFrame
      title={title}
      confirmLabel={confirmLabel}
      confirmTestId={field.confirmTestId ?? 'bill-ask-ok'}
      destructive={field.destructive}
      onConfirm={() => (tooShort ? setRefused(true) : close(text))}
      onCancel={close}
    >
      {body}
      <TextField
        label={field.label}
        hint={field.hint}
        kind={field.kind}
        value={text}
        onChange={setText}
        maxLength={max}
        error={refused && tooShort ? `Tulis paling sedikit ${min} huruf` : undefined}
        autoFocus
        testId="bill-ask-text"
      />
    </DialogFrame>
  )
}

/** The lines that help the maker's team to find a fault, ready to be copied or photographed. */
export function showTechnicalDetail(message: string, detail: string) {
  return push(close => {
    const copy = async () => {
      if (await copyText(`${message}\n${detail}`)) close()
    }
    return (
      <DialogFrame
        title="Detail teknis"
        confirmLabel="Salin"
        cancelLabel="Tutup"
        onConfirm={copy}
        onCancel={close}
      >
        <div>{message}</div>
        <Text size="code" testId="technical-detail">
          {detail}
        </Text>
        <Note>Foto layar ini atau tekan Salin, lalu kirim ke tim Lumeka.</Note>
      </DialogFrame>
    )
  })
}
