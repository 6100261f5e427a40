/*
 * Lists the transfer accounts, removes one after a confirmation, and adds one through a dialog.
 * The list comes from the parent and is never changed here: both actions go to the group's
 * settings.
 */
import BankIcon from 'icon:account_balance'
import DeleteIcon from 'icon:delete'
import { Button, IconButton } from '../../page/buttons/button'
import { DialogFrame } from '../../page/dialogs/dialog-frame'
import { confirmDialog } from '../../page/dialogs/dialogs'
import { useAction } from '../../page/door'
import { useForm } from '../../page/fields/form'
import { TextField } from '../../page/fields/text-field'
import { Text } from '../../page/layout/text'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'
import { type Close, push } from '../../page/stack/stack'
import type { TransferAccount } from '../payment-settings'

interface TransferAccountsProps {
  /**
   * Accounts carry no id, and two may be equal in every field. The rows are therefore keyed by
   * their position.
   */
  accounts: readonly TransferAccount[]
  mayChange: boolean
}

/** Where payers send their transfers. */
export function TransferAccounts({ accounts, mayChange }: TransferAccountsProps) {
  // Takes the whole account, not its position. removeTransferAccount compares bank, number and
  // holder and drops the first match: of two equal entries one stays, and when nothing matches the
  // list is kept as it is.
  const removeAccount = useAction('group', 'removeTransferAccount')
  const remove = async (account: TransferAccount) => {
    // Bank and number are repeated in the question, so that the right row can be told from its
    // neighbours before it goes.
    const options = { body: `${account.bank} · ${account.number}`, destructive: true }
    if (await confirmDialog('Hapus rekening?', 'Hapus', options)) removeAccount(account)
  }
  return (
    <>
      {accounts.length === 0 ? (
        <Text tone="muted">Belum ada rekening. Ditampilkan ke kasir saat pembeli bayar transfer.</Text>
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
                  <IconButton icon={<DeleteIcon />} label="Hapus rekening" onClick={() => remove(account)} />
                )
              }
            />
          ))}
        </RowGroup>
      )}
      <Button
        disabled={!mayChange}
        onClick={() => push(close => <AccountDialog close={close} />)}
        testId="pay-account-add"
      >
        Tambah rekening
      </Button>
    </>
  )
}

/** Stays open with what was typed until the account is stored. */
function AccountDialog({ close }: { close: Close<void> }) {
  // The keys must be those of TransferAccount: the form is sent as the account itself, and faults
  // come back under the same names.
  const { form, field, takeFaults } = useForm({ bank: '', number: '', holder: '' }, 'pay-account')
  // A blank bank, for instance, is refused with a fault under `bank`, which `takeFaults` receives.
  // A blank holder is accepted. An eleventh account is refused with a message that belongs to no
  // field.
  const add = useAction('group', 'addTransferAccount', { then: () => close(), failed: takeFaults })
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
