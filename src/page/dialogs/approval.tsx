import Typography from '@mui/material/Typography'
import { useState } from 'react'
import type { ApprovalCredentials } from '../../access/approvals'
import { PinField, TextField } from '../fields/text-field'
import { type Close, push } from '../stack/stack'
import { DialogFrame } from './dialog-frame'

export const noCredentials: ApprovalCredentials = { username: '', pin: '' }

interface ApprovalFieldsProps {
  approver: 'Ketua' | 'supervisor'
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

/** Asks the chair to consent on this phone; none when it was left. */
export function askKetuaApproval(message: string, confirmLabel = 'Setujui') {
  return push<ApprovalCredentials>(close => (
    <ChairApprovalDialog message={message} confirmLabel={confirmLabel} close={close} />
  ))
}

interface ChairApprovalDialogProps {
  message: string
  confirmLabel: string
  close: Close<ApprovalCredentials>
}

function ChairApprovalDialog({ message, confirmLabel, close }: ChairApprovalDialogProps) {
  const [credentials, setCredentials] = useState(noCredentials)
  return (
    <DialogFrame
      title="Persetujuan Ketua"
      confirmLabel={confirmLabel}
      confirmTestId="ketua-ok"
      onConfirm={() => close(credentials)}
      onCancel={close}
      testId="ketua-pin"
    >
      {message}
      <ApprovalFields approver="Ketua" value={credentials} onChange={setCredentials} testId="ketua" />
    </DialogFrame>
  )
}

/** Asks the person signed in for the own PIN, before a step that nobody else may take; none when it was left. */
export function askOwnPin(title: string) {
  return push<string>(close => <OwnPinDialog title={title} close={close} />)
}

function OwnPinDialog({ title, close }: { title: string; close: Close<string> }) {
  const [pin, setPin] = useState('')
  return (
    <DialogFrame
      title={title}
      confirmLabel="Lanjut"
      confirmTestId="bill-pin-ok"
      onConfirm={() => close(pin)}
      onCancel={close}
    >
      <PinField label="PIN Anda" value={pin} onChange={setPin} autoFocus testId="bill-pin" />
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
      <div>
        <Typography variant="subtitle1">Persetujuan supervisor</Typography>
        <Typography color="textSecondary">
          {reason} Minta supervisor mengisi username dan PIN-nya di sini.
        </Typography>
      </div>
      <ApprovalFields approver="supervisor" value={value} onChange={onChange} />
    </>
  )
}
