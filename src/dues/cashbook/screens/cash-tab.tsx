/*
 * Shows the group's money on one page and leads to the screens that change it. `CashTab` holds
 * just the chosen month; a single answer for that month feeds the balances, the notices, the
 * waiting expenses, the menu and the month's list. Flags in the same answer decide which buttons
 * and menu entries are offered. A step in the month list sets the month, which asks for a new
 * answer and so renews the whole tab.
 */
import BankIcon from 'icon:account_balance'
import AddIcon from 'icon:add'
import ReportsIcon from 'icon:bar_chart'
import DevicesIcon from 'icon:devices'
import OpeningIcon from 'icon:flag'
import ApprovalIcon from 'icon:how_to_reg'
import ClosingIcon from 'icon:lock_clock'
import FundsIcon from 'icon:money_bag'
import RemoveIcon from 'icon:remove'
import MoveIcon from 'icon:swap_horiz'
import UploadIcon from 'icon:upload'
import { useState } from 'react'
import { ActionRow, Button, ButtonRow } from '../../../page/buttons/button'
import { type Answer, useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { Heading } from '../../../page/layout/text'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { FoldedFigureCard } from '../../../page/rows/figure-card'
import { ListRow } from '../../../page/rows/list-row'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowGroup } from '../../../page/rows/row-group'
import { LabelValueRow } from '../../../page/rows/value-rows'
import { type MenuEntry, offeredEntries } from '../../../page/stack/menu-entries'
import { push } from '../../../page/stack/stack'
import { m5Texts } from '../../../shared/labels/cashbook'
import { formatRupiah } from '../../../shared/money'
import { periodLabel } from '../../../shared/periods'
import { CashReportScreen } from '../../closings/screens/cash-report-screen'
import { openClosing } from '../../closings/screens/closing-screen'
import { OldBookImportScreen } from '../old-book/screens/old-book-import-screen'
import { AccountTransferScreen } from './account-transfer-screen'
import { CashBookMonth } from './cash-book-month'
import { ExpenseDetailScreen } from './expense-detail-screen'
import { ExpenseFormScreen } from './expense-form-screen'
import { FundMoveScreen } from './fund-move-screen'
import { FundsAndAccountsScreen } from './funds-and-accounts-screen'
import { OpeningBalancesScreen } from './opening-balances-screen'
import { OtherIncomeScreen } from './other-income-screen'

/**
 * The answer can be empty, and `CashTab` alone deals with that. The parts below it take this type
 * and need no check of their own.
 */
export type Cash = NonNullable<Answer<'cashbook', 'tab'>>

/** The home's tab for the group's money: how much there is, what waits, and what happened in a month. */
export function CashTab() {
  // Undefined until the user steps to another month. The first question thus names no month, and
  // the one to show is read from the answer.
  const [month, setMonth] = useState<string>()
  const cash = useAnswer('cashbook', 'tab', month)
  // Without an answer the page has neither buttons nor figures, just the line that says whom the
  // tab is for. With one, the buttons still need `canManageMoney`, while the rest is shown to
  // whoever got the answer.
  return (
    <PageFrame header={null} testId="cash-tab" bottom={cash?.canManageMoney && <MoneyButtons cash={cash} />}>
      {cash ? (
        <>
          <Balances {...cash.balances} />
          {cash.beginningIsTakenBack && (
            <NoticeCard tone="error" icon={<DevicesIcon />} testId="cash-beginning-taken-back">
              {m5Texts.beginningTakenBack}
            </NoticeCard>
          )}
          {cash.closingDue && <ClosingDue period={cash.closingDue} news={cash.closingNews} />}
          {cash.waitingExpenses.length > 0 && <WaitingExpenses expenses={cash.waitingExpenses} />}
          <Menu cash={cash} />
          <CashBookMonth cash={cash} onMonth={setMonth} />
        </>
      ) : (
        <EmptyStateText text="Kas hanya untuk Bendahara dan Ketua." />
      )}
    </PageFrame>
  )
}

/**
 * Unfolded as soon as one account or fund is below 0, because the total can hide it: funds of
 * 120000 and -20000 still make 100000. A balance of exactly 0 doesn't unfold the card.
 */
function Balances({ total, accounts, funds }: Cash['balances']) {
  return (
    <FoldedFigureCard
      unfolded={[...accounts, ...funds].some(({ balance }) => balance < 0)}
      label="Saldo kas"
      figure={formatRupiah(total)}
      testId="cash-total"
    >
      {accounts.map(({ id, name, balance }) => (
        <BalanceRow key={id} label={name} balance={balance} testId={`cash-acct-${id}`} />
      ))}
      <Heading size="small">Pos dana</Heading>
      {funds.map(({ id, name, balance }) => (
        <BalanceRow key={id} label={name} balance={balance} testId={`cash-fund-${id}`} />
      ))}
    </FoldedFigureCard>
  )
}

/**
 * Takes the balance out of the props, since the row below wants it as text; label and test id pass
 * through unchanged.
 */
const BalanceRow = ({ balance, ...row }: { label: string; balance: number; testId: string }) => (
  <LabelValueRow {...row} value={formatRupiah(balance)} tone={balance < 0 ? 'error' : undefined} />
)

/**
 * The title shows the period by its label, but `openClosing` needs the period itself. Where there
 * is no news, the row has just its title.
 */
const ClosingDue = ({ period, news }: { period: string; news: string | undefined }) => (
  <RowGroup urgent>
    <ListRow
      icon={<ClosingIcon />}
      title={`Tutup buku ${periodLabel(period)}`}
      titleTone="strong"
      detail={news}
      wholeDetail
      onClick={() => openClosing(period)}
      testId="cash-close-due"
    />
  </RowGroup>
)

/**
 * The first row is a heading that counts the others and opens nothing; each row below opens its
 * own expense. An expense with a note reads "purpose: note", one without just its purpose.
 * `CashTab` leaves the group out when the list is empty, so the heading never counts 0.
 */
function WaitingExpenses({ expenses }: { expenses: Cash['waitingExpenses'] }) {
  return (
    <RowGroup testId="cash-waiting">
      <ListRow
        icon={<ApprovalIcon />}
        iconTone="warning"
        title={`${expenses.length} uang keluar menunggu persetujuan Ketua`}
        titleTone="strong"
      />
      {expenses.map(({ id, number, purpose, note, amount }) => (
        <ListRow
          key={id}
          title={note ? `${purpose}: ${note}` : purpose}
          amount={formatRupiah(amount)}
          onClick={() => push(() => <ExpenseDetailScreen expenseId={id} />)}
          testId={`cash-waiting-${number}`}
        />
      ))}
    </RowGroup>
  )
}

/**
 * The order matters, as `MoneyButtons` fills the first one offered and outlines the rest. An entry
 * put on top would take the emphasis from "Uang keluar".
 */
const moneyForms: readonly MenuEntry<Cash>[] = [
  { label: 'Uang keluar', icon: <RemoveIcon />, testId: 'cash-expense', Screen: ExpenseFormScreen },
  {
    label: 'Uang masuk lain',
    icon: <AddIcon />,
    testId: 'cash-income',
    Screen: OtherIncomeScreen,
    isFor: ({ canTakeMoney }) => canTakeMoney,
  },
]

/**
 * `place` counts among the entries that are offered, not in `moneyForms`. If the first entry were
 * withheld, the next would be filled, so there is a main button whenever any is shown.
 */
function MoneyButtons({ cash }: { cash: Cash }) {
  return (
    <ButtonRow>
      {offeredEntries(moneyForms, cash).map(({ label, icon, testId, onClick }, place) => (
        <Button
          variant={place === 0 ? 'filled' : 'outlined'}
          key={testId}
          icon={icon}
          onClick={onClick}
          testId={testId}
        >
          {label}
        </Button>
      ))}
    </ButtonRow>
  )
}

/** The pages behind the tab, in their order: first what only a new group needs, and what is soon gone. */
const menu: readonly MenuEntry<Cash>[] = [
  {
    label: 'Saldo awal',
    icon: <OpeningIcon />,
    testId: 'cash-opening',
    Screen: OpeningBalancesScreen,
    // The condition reads a flag of the loaded answer, so the entry can come or go with each new
    // answer. Entries without `isFor`, like the reports, set no condition.
    isFor: ({ canSetOpening }) => canSetOpening,
  },
  {
    label: 'Impor buku kas lama',
    icon: <UploadIcon />,
    testId: 'cash-import',
    Screen: OldBookImportScreen,
    isFor: ({ canImportOldBook }) => canImportOldBook,
  },
  { label: 'Laporan & tutup buku', icon: <ReportsIcon />, testId: 'cash-reports', Screen: CashReportScreen },
  {
    label: 'Pindah pos dana',
    icon: <MoveIcon />,
    testId: 'cash-move',
    Screen: FundMoveScreen,
    // The tab draws the menu for everyone who gets an answer, so the entries that move money must
    // ask for this right themselves. The buttons at the bottom don't: there `CashTab` has asked
    // already.
    isFor: ({ canManageMoney }) => canManageMoney,
  },
  {
    label: 'Pindah akun kas',
    icon: <BankIcon />,
    testId: 'cash-transfer',
    Screen: AccountTransferScreen,
    isFor: ({ canManageMoney }) => canManageMoney,
  },
  { label: 'Pos dana & akun kas', icon: <FundsIcon />, testId: 'cash-funds', Screen: FundsAndAccountsScreen },
]

/**
 * The label becomes the button's content, and all else that an entry brings goes to `Button` as
 * props. The test id also serves as the key and must therefore be unique within `menu`.
 */
const Menu = ({ cash }: { cash: Cash }) => (
  <ActionRow>
    {offeredEntries(menu, cash).map(({ label, ...button }) => (
      <Button key={button.testId} {...button}>
        {label}
      </Button>
    ))}
  </ActionRow>
)
