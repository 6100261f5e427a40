import { type ReactNode, useState } from 'react'
import type { ApprovalCredentials } from '../../access/approvals'
import { errorMessageText } from '../../shared/errors'
import type { Success } from '../door'
import { recordError } from '../fault-record'
import { useOneAtATime } from '../feedback'
import { PinField, TextField } from '../fields/text-field'
import { Stack } from '../layout/stacks'
import { Text } from '../layout/text'
import { SaveHint } from '../rows/notice-card'
import { type Close, push } from '../stack/stack'
import { DialogFrame } from './dialog-frame'

export const noCredentials: ApprovalCredentials = { username: '', pin: '' }

interface ApprovalFieldsProps {
  approver: 'Ketua' | 'supervisor' | 'pemilik'
  value: ApprovalCredentials
  onChange: (value: ApprovalCredentials) => void
  /** The fields carry it with "-user" and "-pin-field". */
  testId?: string
}

/** Username and hidden PIN of a second officer, to stand in a dialog or among a form's own fields. */
export function ApprovalFields({ approver, value, onChange, testId }: ApprovalFieldsProps) {
  return (
    <>
      <TextField
        label={`Username ${approver}`}
        value={value.username}
        onChange={username => onChange({ ...value, username })}
        kind="code"
        testId={testId && `${testId}-user`}
      />
      <PinField
        label={`PIN ${approver}`}
        value={value.pin}
        onChange={pin => onChange({ ...value, pin })}
        testId={testId && `${testId}-pin-field`}
      />
    </>
  )
}

/** What a PIN is asked for: an action's `attempt`. While it fails, the dialog stays open and says why. */
export type Attempt = (credentials: ApprovalCredentials) => Promise<Success<unknown>>

/**
 * Asks the chair to consent on this phone, and answers whether the step was taken.
 * `askKetuaApproval('Ketua menyetujui…', credentials => approve.attempt(id, credentials))`
 */
export const askKetuaApproval = (message: string, attempt: Attempt, confirmLabel = 'Setujui') =>
  askForPin(
    { title: 'Persetujuan Ketua', confirmLabel, confirmTestId: 'ketua-ok', testId: 'ketua-pin' },
    attempt,
    (value, onChange) => (
      <>
        {message}
        <ApprovalFields approver="Ketua" value={value} onChange={onChange} testId="ketua" />
      </>
    ),
  )

/** Asks the person signed in for the own PIN, before a step that nobody else may take. Answers as the one above. */
export const askOwnPin = (title: string, attempt: (pin: string) => ReturnType<Attempt>) =>
  askForPin(
    { title, confirmLabel: 'Lanjut', confirmTestId: 'bill-pin-ok' },
    ({ pin }) => attempt(pin),
    (value, onChange) => (
      <PinField
        label="PIN Anda"
        value={value.pin}
        onChange={pin => onChange({ ...value, pin })}
        autoFocus
        testId="bill-pin"
      />
    ),
  )

interface PinDialogProps {
  frame: { title: string; confirmLabel: string; confirmTestId: string; testId?: string }
  attempt: Attempt
  fields: (value: ApprovalCredentials, onChange: (value: ApprovalCredentials) => void) => ReactNode
  close: Close<true>
}

/** Asks for credentials until the attempt succeeds or the dialog is left; answers which. */
export async function askForPin(
  frame: PinDialogProps['frame'],
  attempt: Attempt,
  fields: PinDialogProps['fields'],
) {
  const done = await push<true>(close => <PinDialog {...{ frame, attempt, fields, close }} />)
  return done === true
}

function PinDialog({ frame, attempt, fields, close }: PinDialogProps) {
  const [credentials, setCredentials] = useState(noCredentials)
  const [refusal, setRefusal] = useState<string>()
  const confirm = useOneAtATime(async () => {
    try {
      const { finish } = await attempt(credentials)
      close(true) // first, or it would take along the page that the action opens
      finish()
    } catch (error) {
      recordError(error, 'page')
      setRefusal(errorMessageText(error))
      setCredentials(({ username }) => ({ username, pin: '' }))
    }
  })
  return (
    <DialogFrame
      {...frame}
      hint={refusal && <SaveHint tone="error">{refusal}</SaveHint>}
      busy={confirm.busy}
      onConfirm={confirm}
      onCancel={close}
    >
      {fields(credentials, setCredentials)}
    </DialogFrame>
  )
}

interface SupervisorApprovalProps {
  /** Why the person signed in may not do it alone. */
  reason: string
  value: ApprovalCredentials
  onChange: (value: ApprovalCredentials) => void
}

/** Stands below a form's own fields when its action needs a supervisor. */
export function SupervisorApproval({ reason, value, onChange }: SupervisorApprovalProps) {
  return (
    <>
      <Stack gap="none">
        <Text strong>Persetujuan supervisor</Text>
        <Text tone="muted">{reason} Minta supervisor mengisi username dan PIN-nya di sini.</Text>
      </Stack>
      <ApprovalFields approver="supervisor" value={value} onChange={onChange} />
    </>
  )
}
