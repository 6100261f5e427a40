/*
 * Collects an expense, shows its consequences while it is being typed, and records it. The typed
 * form is boiled down to `facts`, which feed both the hint above the save button and the check
 * made on saving, so both judge the same values. Saving runs in a fixed order: purpose, check,
 * account, the choice about approval, then recording. Each step can end it before anything is
 * stored, and the form closes only after the recording succeeds.
 */
import { ask, useAction, useAnswer } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { useForm } from '../../../page/fields/form'
import { TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import type { PhotoBytes } from '../../../page/photos/photo-url'
import { SaveHint } from '../../../page/rows/notice-card'
import type { Close } from '../../../page/stack/stack'
import { newInvalidError } from '../../../shared/errors'
import { type ExpenseCategory, expenseCategoryLabel } from '../../../shared/labels/cashbook'
import { formatRupiah } from '../../../shared/money'
import { joinSentences } from '../../../shared/text'
import type { TypedExpense } from '../answers/expense-check'
import { AccountShortage, ChoiceSection, GivingPlace, placeOptions } from './choice-section'
import { askChairForExpense, askExpenseApprovalChoice } from './expense-approval'
import { ReceiptFields } from './receipt-fields'

/**
 * The casts widen the empty values, so that a field starting as `null` or `undefined` can later
 * hold a choice. The shape also types `known`, which lets a caller fill in any part of the form.
 */
const emptyForm = {
  amount: 0,
  category: null as ExpenseCategory | null,
  otherPurpose: '',
  fundId: null as string | null,
  accountId: null as string | null,
  payee: '',
  note: '',
  photo: undefined as PhotoBytes | undefined,
  hasNoReceipt: false,
  noReceiptReason: '',
  /** Stays as the caller gave it: see `ExpenseDraft`. */
  period: undefined as string | undefined,
}

interface ExpenseFormProps {
  close: Close<void>
  /** What the page that led here knows already. */
  known?: Partial<typeof emptyForm>
}

/** Money that went out of the group's cash: what for, from which fund, and its receipt. */
export function ExpenseFormScreen({ close, known }: ExpenseFormProps) {
  // Fetched once for the lists and limits, and used again on saving for `isChair` and for the
  // texts of the approval sheet.
  const choices = useAnswer('cashbook', 'moneyForm')
  const { expenseCategories, fundsToSpendFrom, accounts, receiptPhotoAtIdr } = choices
  // What the caller knows wins over the empty form. The purpose is then adjusted to the offered
  // categories; where nothing needs adjusting, the spread of `null` or `false` adds no fields.
  const initial = { ...emptyForm, ...known }
  const { form, change, field } = useForm(
    { ...initial, ...offeredPurpose(initial.category, expenseCategories) },
    'expense',
  )

  const account = accounts.find(({ id }) => id === form.accountId)
  // With `LAIN` the typed text counts, trimmed: "  Beli cat " becomes "Beli cat". Text of nothing
  // but spaces falls through to the label of the chosen category. Without a category in the
  // offered list there is no purpose, and saving stops on that.
  const purpose =
    (form.category === 'LAIN' && form.otherPurpose.trim()) ||
    expenseCategories.find(({ code }) => code === form.category)?.label
  // The switch for a missing receipt decides which of the two is sent, never both: a photo picked
  // before it was turned on is left out here, and so is a reason once it is off.
  const photo = form.hasNoReceipt ? undefined : form.photo
  const noReceiptReason = form.hasNoReceipt ? form.noReceiptReason : undefined
  const fundId = form.fundId ?? ''
  const { amount, category, period } = form
  // Only whether there is a photo goes into the facts, not its bytes: the check needs no more, and
  // the photo itself travels with the recording.
  const facts = { amount, fundId, category, purpose, period, hasPhoto: photo !== undefined, noReceiptReason }

  const record = useAction('cashbook', 'recordExpense', { done: 'Uang keluar tercatat', then: () => close() })
  const save = useTask(async () => {
    if (!purpose) throw newInvalidError('Pilih untuk apa uangnya')
    // Asked anew at the moment of saving, whatever the hint showed before. The refusal is thrown
    // here, since the hint stays silent about it.
    const check = await ask('cashbook', 'checkExpense', facts)
    if (check.message) throw newInvalidError(check.message)
    if (!form.accountId) throw newInvalidError('Pilih akun kas')
    const { accountId, payee, note } = form
    const expense = { amount, purpose, fundId, accountId, payee, note, photo, noReceiptReason, period }
    // `LATER` also stands for the cases without a question: no approval is needed, or the chair is
    // the one saving. Leaving the sheet gives neither value, so both branches below are skipped
    // and the form stays open with nothing recorded.
    const choice =
      check.needsApproval && !choices.isChair ? await askExpenseApprovalChoice(check, choices) : 'LATER'
    // No credentials go along here; whether the expense then waits for the chair is not decided on
    // this screen.
    if (choice === 'LATER') await record(expense, undefined)
    if (choice === 'PIN')
      await askChairForExpense(expense, credentials => record.attempt(expense, credentials))
  })

  return (
    <PageFrame
      title="Uang keluar"
      testId="expense-form"
      bottom={
        <>
          <ExpenseHint facts={facts} generalFundName={choices.generalFundName} />
          <AccountShortage account={account} amount={form.amount} />
          <MainAction busy={save.busy} onClick={() => save()} testId="expense-save">
            Simpan
          </MainAction>
        </>
      }
    >
      <RupiahAmountField {...field('amount')} label="Jumlah" />
      <ChoiceSection
        {...field('category')}
        title="Untuk apa"
        options={expenseCategories.map(({ code, label }) => ({ value: code, label }))}
      />
      {form.category === 'LAIN' && (
        <TextField {...field('otherPurpose')} label="Tulis untuk apa" maxLength={40} />
      )}
      <ChoiceSection {...field('fundId')} title="Dari pos dana" options={placeOptions(fundsToSpendFrom)} />
      <GivingPlace
        {...field('accountId')}
        title="Dibayar dari"
        places={accounts}
        balanceTestId="expense-balance"
      />
      <TextField
        {...field('payee')}
        label="Dibayar ke (boleh kosong)"
        hint="mis. Pak Darto"
        capitalize="words"
        maxLength={60}
      />
      <TextField
        {...field('note')}
        label="Catatan (boleh kosong)"
        hint="mis. Gaji satpam November"
        maxLength={120}
      />
      <ReceiptFields value={form} onChange={change} isRequired={form.amount >= receiptPhotoAtIdr} />
    </PageFrame>
  )
}

/** Not every kind of group is offered each category: there its name is typed. */
const offeredPurpose = (category: ExpenseCategory | null, offered: readonly { code: ExpenseCategory }[]) =>
  category &&
  !offered.some(({ code }) => code === category) && {
    category: 'LAIN' as const,
    otherPurpose: expenseCategoryLabel(category),
  }

/**
 * Takes the same facts as the check on saving, plus the fund name used in the sentences about
 * borrowing.
 */
interface ExpenseHintProps {
  facts: TypedExpense
  generalFundName?: string
}

/** What the expense brings with it, told before it is saved. */
function ExpenseHint({ facts, generalFundName }: ExpenseHintProps) {
  const check = useAnswer('cashbook', 'checkExpense', facts)
  const { message, borrow, generalGoesMinus, needsApproval, potsPlace, nextRound } = check
  // Stands before the rest, so this text replaces the other hints and is shown even when the check
  // also has a refusal.
  if (potsPlace) return <SaveHint testId="expense-pot">{potsPlace}</SaveHint>
  // A refusal is left for the save button to tell. Borrowing alone does not open the hint either:
  // it is mentioned only when the general fund goes below zero or approval is needed.
  if (message || !(generalGoesMinus || needsApproval)) return null
  return (
    <SaveHint testId="expense-hint">
      {joinSentences(
        borrow > 0 && `Saldo pos dana kurang. ${formatRupiah(borrow)} dipinjam dari ${generalFundName}.`,
        borrow > 0 && nextRound !== undefined && `Dikembalikan dari dana putaran ${nextRound}.`,
        generalGoesMinus && `Saldo ${generalFundName} jadi minus.`,
        needsApproval && 'Perlu persetujuan Ketua.',
      )}
    </SaveHint>
  )
}
