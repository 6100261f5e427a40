/*
 * Lists the funds and the cash accounts with their balances, and lets those who may do so add or
 * rename them. Tapping a row or an add button pushes a dialog onto the page stack; the same dialog
 * serves both cases and tells them apart by whether it was given an existing entry. Both dialogs
 * are thin shells around one name field and differ in the action they call and in what they send
 * beside the name.
 */
import BankIcon from 'icon:account_balance'
import AddIcon from 'icon:add'
import FundIcon from 'icon:money_bag'
import CashIcon from 'icon:payments'
import QrCodeIcon from 'icon:qr_code_2'
import { type ReactElement, useState } from 'react'
import { Button } from '../../../page/buttons/button'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { type Answer, useAction, useAnswer } from '../../../page/door'
import { TextField } from '../../../page/fields/text-field'
import { PageFrame } from '../../../page/frame/frame'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { type Close, push } from '../../../page/stack/stack'
import { formatRupiah } from '../../../shared/money'

/**
 * The row types are taken from the answer itself, so they follow its shape without a second
 * definition.
 */
type Answered = Answer<'cashbook', 'fundsAndAccounts'>
type Fund = Answered['funds'][number]
type Account = Answered['accounts'][number]

/** The group's money from both sides: what it is for, and where it lies. */
export function FundsAndAccountsScreen() {
  // The two rights are separate: someone may manage funds but not accounts. Without the right,
  // rows can't be tapped and the add button is gone. A fund row with `isFund` false stays closed
  // even for those who manage funds.
  const { funds, accounts, canManageFunds, canManageAccounts } = useAnswer('cashbook', 'fundsAndAccounts')
  // Called without a fund it opens the dialog for a new one, which is why the add button wraps it
  // in a function of its own: the click event must not arrive as the fund.
  const editFund = (fund?: Fund) => push<void>(close => <FundDialog fund={fund} close={close} />)
  const editAccount = (account?: Account) =>
    push<void>(close => <AccountDialog account={account} close={close} />)
  return (
    <PageFrame title="Pos dana & akun kas" testId="funds-and-accounts">
      <SectionHeader title="Pos dana" />
      <RowGroup>
        {funds.map(fund => (
          <ListRow
            key={fund.id}
            icon={<FundIcon />}
            title={fund.name}
            detail={fund.target > 0 ? `Target ${formatRupiah(fund.target)}` : undefined}
            amount={formatRupiah(fund.balance)}
            amountTone={fund.balance < 0 ? 'error' : undefined}
            onClick={canManageFunds && fund.isFund ? () => editFund(fund) : undefined}
            testId={`fund-${fund.id}`}
          />
        ))}
      </RowGroup>
      {canManageFunds && (
        <Button icon={<AddIcon />} onClick={() => editFund()} testId="fund-add">
          Tambah pos dana
        </Button>
      )}
      <SectionHeader title="Akun kas" />
      <RowGroup>
        {accounts.map(account => (
          <ListRow
            key={account.id}
            {...(accountTypes[account.type] ?? { icon: <CashIcon /> })}
            title={account.name}
            amount={formatRupiah(account.balance)}
            amountTone={account.balance < 0 ? 'error' : undefined}
            onClick={canManageAccounts ? () => editAccount(account) : undefined}
            testId={`account-${account.id}`}
          />
        ))}
      </RowGroup>
      {canManageAccounts && (
        <Button icon={<AddIcon />} onClick={() => editAccount()} testId="account-add">
          Tambah akun kas
        </Button>
      )}
    </PageFrame>
  )
}

/**
 * Shared by both kinds of cash below, so they look the same in the list.
 */
const cash = { icon: <CashIcon />, detail: 'Tunai' }

/**
 * Looked up with the type as plain text. A type that is not listed still gets the cash icon from
 * the caller, but no detail line.
 */
const accountTypes: Readonly<Record<string, { icon: ReactElement; detail: string }>> = {
  CASH_DRAWER: cash,
  CASH: cash,
  BANK: { icon: <BankIcon />, detail: 'Rekening bank' },
  EWALLET: { icon: <QrCodeIcon />, detail: 'QRIS / dompet digital' },
}

function FundDialog({ fund, close }: { fund?: Fund; close: Close<void> }) {
  // Closes the dialog only after the fund is stored; a failed save leaves it open.
  const save = useAction('cashbook', 'saveFund', { done: 'Pos dana disimpan', then: () => close() })
  // Only the name can be edited, so the present target is sent back with it; leaving it out would
  // drop it from the request. A new fund has no id and starts with target 0, which the list
  // doesn't show.
  return (
    <NameDialog
      title={fund ? 'Ganti nama pos dana' : 'Pos dana baru'}
      label="Nama pos dana"
      initial={fund?.name}
      onSave={name => save({ id: fund?.id, name, target: fund?.target ?? 0 })}
      busy={save.busy}
      close={close}
    />
  )
}

function AccountDialog({ account, close }: { account?: Account; close: Close<void> }) {
  // The message differs because an existing account only gets another name here.
  const done = account ? 'Nama disimpan' : 'Akun kas disimpan'
  const save = useAction('cashbook', 'saveAccount', { done, then: () => close() })
  // The type is read from the typed name, in capitals or not: "QRIS RT 05" gives `EWALLET`, "BRI
  // RT 05" gives `BANK`. A new account is sent without an id.
  return (
    <NameDialog
      title={account ? 'Ganti nama akun kas' : 'Akun kas baru'}
      label={account ? 'Nama akun kas' : 'Nama, mis. QRIS RT 05 atau BRI RT 05'}
      help={
        account
          ? undefined
          : 'Ganti bank? Ketuk akun lama dan ganti namanya: transfer warga tetap dicatat di sana.'
      }
      initial={account?.name}
      onSave={name => save({ id: account?.id, name, type: /qris/i.test(name) ? 'EWALLET' : 'BANK' })}
      busy={save.busy}
      close={close}
    />
  )
}

interface NameDialogProps {
  title: string
  label: string
  help?: string
  initial?: string
  /**
   * Gets the name just as typed, without trimming or a test for empty text.
   */
  onSave: (name: string) => void
  busy: boolean
  close: Close<void>
}

/** Stays open with what was typed until the name is stored. */
function NameDialog({ title, label, help, initial = '', onSave, busy, close }: NameDialogProps) {
  // The initial name is read only when the dialog opens. A later change of it does not overwrite
  // what is being typed.
  const [name, setName] = useState(initial)
  return (
    <DialogFrame
      title={title}
      confirmLabel="Simpan"
      confirmTestId="bill-ask-ok"
      onConfirm={() => onSave(name)}
      onCancel={close}
      busy={busy}
    >
      <TextField
        label={label}
        help={help}
        value={name}
        onChange={setName}
        maxLength={40}
        autoFocus
        testId="bill-ask-text"
      />
    </DialogFrame>
  )
}
