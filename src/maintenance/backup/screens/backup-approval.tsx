import { useState } from 'react'
import type { ApprovalCredentials } from '../../../access/approvals'
import { ApprovalFields, noCredentials } from '../../../page/dialogs/approval'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction } from '../../../page/door'
import { SaveHint } from '../../../page/rows/notice-card'
import { type Close, push } from '../../../page/stack/stack'
import { errorMessageText } from '../../../shared/errors'

/** Asks somebody who may manage backups to consent on this phone; none when it was left. */
export const askBackupApproval = (reason: string) =>
  push<ApprovalCredentials>(close => <BackupApprovalDialog reason={reason} close={close} />)

function BackupApprovalDialog({ reason, close }: { reason: string; close: Close<ApprovalCredentials> }) {
  const [credentials, setCredentials] = useState(noCredentials)
  const [refusal, setRefusal] = useState<string>()
  const approve = useAction('backup', 'tryApproval', {
    then: () => close(credentials),
    failed(error) {
      setRefusal(errorMessageText(error))
      setCredentials({ ...credentials, pin: '' })
      return true
    },
  })
  return (
    <DialogFrame
      title="Perlu izin pemilik"
      confirmLabel="Lanjut"
      confirmTestId="backup-pin-ok"
      onConfirm={() => approve(credentials)}
      busy={approve.busy}
      hint={refusal && <SaveHint tone="error">{refusal}</SaveHint>}
      onCancel={close}
    >
      {`${reason} Minta pemilik akun, atau pengurus dengan hak "Backup & restore", mengisi username dan PIN-nya.`}
      <ApprovalFields approver="pemilik" value={credentials} onChange={setCredentials} testId="backup" />
    </DialogFrame>
  )
}
