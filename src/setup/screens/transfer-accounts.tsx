/*
 * Lists the bank accounts for transfers, with a delete button on each row and a dialog for adding
 * one. The list arrives as a prop and isn't altered here: adding and removing go through actions
 * of the setup door, and the rows change when the caller passes a new list. The dialog is pushed
 * on the page stack and keeps its own form.
 */
import BankIcon from '@mui/icons-material/AccountBalanceOutlined'
import DeleteIcon from '@mui/icons-material/DeleteOutlined'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import type { TransferAccount } from '../../group/payment-settings'
import { DialogFrame } from '../../page/dialogs/dialog-frame'
import { confirmDialog } from '../../page/dialogs/dialogs'
import { useAction } from '../../page/door'
import { useForm } from '../../page/fields/form'
import { TextField } from '../../page/fields/text-field'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'
import { type Close, push } from '../../page/stack/stack'

interface TransferAccountsProps {
  accounts: readonly TransferAccount[]
  /**
   * False hides the delete buttons and disables the add button.
   */
  mayChange: boolean
}

/** Where payers send their transfers. */
export function TransferAccounts({ accounts, mayChange }: TransferAccountsProps) {
  const removeAccount = useAction('setup', 'removeTransferAccount')
  // Hands over the account itself, not its place in the list, so a list that changes while the
  // question is open can't turn the removal on another row.
  const remove = async (account: TransferAccount) => {
    // Bank and number are repeated in the question, so the user can see which account is about to
    // go.
    const options = { body: `${account.bank} · ${account.number}`, destructive: true }
    if (await confirmDialog('Hapus rekening?', 'Hapus', options)) removeAccount(account)
  }
  // Rows are keyed by their index. An empty holder is passed on as it is, so that no bare "a.n."
  // shows up.
  return (
    <>
      {accounts.length === 0 ? (
        <Typography color="textSecondary">
          Belum ada rekening. Ditampilkan ke kasir saat pembeli bayar transfer.
        </Typography>
      ) : (
        <RowGroup>
          {accounts.map((account, index) => (
            <ListRow
              key={index}
              icon={<BankIcon />}
              title={`${account.bank} · ${account.number}`}
              detail={account.holder && `a.n. ${account.holder}`}
              action={
                mayChange && (
                  <IconButton
                    aria-label="Hapus rekening"
                    title="Hapus rekening"
                    onClick={() => remove(account)}
                  >
                    <DeleteIcon />
                  </IconButton>
                )
              }
            />
          ))}
        </RowGroup>
      )}
      <Button
        variant="outlined"
        disabled={!mayChange}
        onClick={() => push(close => <AccountDialog close={close} />)}
        sx={{ alignSelf: 'flex-start' }}
        data-testid="pay-account-add"
      >
        Tambah rekening
      </Button>
    </>
  )
}

/** Stays open with what was typed until the account is stored. */
function AccountDialog({ close }: { close: Close<void> }) {
  // form holds the values that onConfirm sends, and field ties each input to one of them by name.
  const { form, field, takeFaults } = useForm({ bank: '', number: '', holder: '' }, 'pay-account')
  // Saving closes the dialog only in then, after success. A failure goes to takeFaults and leaves
  // the dialog and its text in place. The arrow keeps the action's result away from close, which
  // takes none.
  const add = useAction('setup', 'addTransferAccount', { then: () => close(), failed: takeFaults })
  return (
    <DialogFrame
      title="Rekening transfer"
      confirmLabel="Simpan"
      confirmTestId="pay-account-save"
      onConfirm={() => add(form)}
      onCancel={close}
      busy={add.busy}
    >
      <TextField {...field('bank')} label="Bank" hint="mis. BCA" capitalize="words" autoFocus />
      <TextField {...field('number')} label="Nomor rekening" kind="digits" />
      <TextField {...field('holder')} label="Atas nama" capitalize="words" />
    </DialogFrame>
  )
}
