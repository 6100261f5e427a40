/*
 * Lets a step run at once or only after a PIN dialog, and hands the step the credentials that were
 * entered, so that its own request can carry them.
 */
import type { ApprovalCredentials } from '../../../access/approvals'
import { ApprovalFields, type Attempt, askForPin } from '../../../page/dialogs/approval'
import { useAction } from '../../../page/door'

const frame = { title: 'Perlu izin pemilik', confirmLabel: 'Lanjut', confirmTestId: 'backup-pin-ok' }

/** Takes a step at once for whoever may alone, else after somebody who manages backups has consented on this phone. */
export function useBackupApproval(mayAlone: boolean, reason: string) {
  const tryApproval = useAction('backup', 'tryApproval')
  return async (step: (approval?: ApprovalCredentials) => Promise<void>): Promise<void> => {
    // Stays undefined for whoever may act alone.
    let approval: ApprovalCredentials | undefined
    // Remembers the credentials before trying them. A later attempt overwrites a wrong one, and
    // the step runs only after the dialog has succeeded.
    const attempt: Attempt = credentials => {
      approval = credentials
      return tryApproval.attempt(credentials)
    }
    if (mayAlone || (await askOwner(reason, attempt))) await step(approval)
  }
}

const askOwner = (reason: string, attempt: Attempt) =>
  askForPin(frame, attempt, (value, onChange) => (
    <>
      {`${reason} Minta pemilik akun, atau pengurus dengan hak "Backup & restore", mengisi username dan PIN-nya.`}
      <ApprovalFields approver="pemilik" value={value} onChange={onChange} testId="backup" />
    </>
  ))
