/*
 * Takes one payment for the ticked bills, for months ahead or for both. The sum asked follows from
 * the choices, and the amount follows the sum until somebody types another. Hints compare the two
 * before saving. Saving goes through a check of the choices, the shift guard and an undo bar
 * before `pay` is called, and its results go to `onPaid`.
 */
import SaveIcon from 'icon:save'
import { useState } from 'react'
import { guardMoneyInShift } from '../../../cash/screens/money-in-guard'
import { Button } from '../../../page/buttons/button'
import { type Answer, useAction } from '../../../page/door'
import { useOneAtATime } from '../../../page/feedback'
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Heading, Text } from '../../../page/layout/text'
import { showInfoSnackbar, useUndoBar } from '../../../page/messages/messages'
import { SaveHint } from '../../../page/rows/notice-card'
import type { BillPaymentMethod } from '../../../shared/labels/billing'
import { formatRupiah } from '../../../shared/money'
import type { MonthsAheadQuote, PayerCredit } from '../answers/payment-form'
import type { KitInvoice } from '../kit-invoices'
import { billPeriodLabel } from './bill-row'
import { meantBills } from './meant-bills'
import { MonthsAhead, OpenBills, PaymentMethod } from './payment-fields'

interface PaymentFormProps {
  form: Answer<'bills', 'paymentForm'>
  firstMethod: BillPaymentMethod
  chooseOther?: () => void
  onPaid: (results: Answer<'bills', 'pay'>) => void
}

/**
 * Everything is filled in already for the payer who hands over what is owed, in cash: the one tap left is the
 * one that saves.
 */
export function PaymentForm({ form, firstMethod, chooseOther, onPaid }: PaymentFormProps) {
  const { memberId, payer, payerWord, bills, credits, monthsAhead } = form
  const [key] = useState(() => crypto.randomUUID()) // the same for every try: money is recorded once
  // Starts from the ticks the answer came with; later answers don't reset it.
  const [ticked, setTicked] = useState(form.ticked)
  const [months, setMonths] = useState(0)
  // Undefined means that nothing was typed, so the amount is the total. A typed 0 stays 0.
  const [typedAmount, setTypedAmount] = useState<number>()
  const [method, setMethod] = useState(firstMethod)
  const holdBack = useUndoBar()
  const pay = useAction('bills', 'pay', { then: onPaid })

  // Filtered from `bills`, so the order is theirs and not that of the taps. `meantBills` needs the
  // oldest first.
  const chosen = bills.filter(({ id }) => ticked.includes(id))
  // With 0 months no quote is chosen and `ahead` is undefined.
  const ahead = monthsAhead.find(quote => quote.months === months)
  const total = chosen.reduce((sum, { rest }) => sum + rest, ahead?.total ?? 0)
  // An excess is named after the former payer of the last chosen bill, if it has one. With months
  // ahead to pay for, it is named after `form.creditOf`.
  const creditOf = (!ahead?.total && chosen.at(-1)?.former) || form.creditOf
  const amount = typedAmount ?? total
  const isFromCredit = method === 'SALDO'
  const fromCredit = payableFromCredit(credits, chosen, ahead?.total ?? 0)
  const meant = meantBills(chosen, amount).map(billPeriodLabel)
  // Without anything chosen the total is 0 and this stays false, so that `save` can answer with
  // its own message.
  const isTooMuch = isFromCredit && total > 0 && amount > fromCredit
  const hasNothingToPay = bills.length === 0 && months === 0

  const tick = (id: string, isTicked: boolean) => {
    // Both ways make a new array, as React needs to see a change.
    setTicked(isTicked ? [...ticked, id] : ticked.filter(other => other !== id))
    // An amount typed for other bills no longer fits, so the new total takes its place.
    setTypedAmount(undefined)
  }
  const chooseAhead = (quote?: MonthsAheadQuote) => {
    setMonths(quote?.months ?? 0)
    setTypedAmount(undefined)
  }
  const save = useOneAtATime(async () => {
    // Months ahead alone are enough: a payer without open bills can still pay.
    if (amount <= 0 || (chosen.length === 0 && months === 0))
      return showInfoSnackbar('Pilih tagihan dan isi jumlah')
    // Paying from credit brings no money in, so it skips the shift guard.
    if (!isFromCredit && !(await guardMoneyInShift())) return
    // Nothing is written while the bar is up. `amount` and `chosen` belong to the render in which
    // saving began, so what the bar announces is also what is paid.
    const end = await holdBack(`Menyimpan ${formatRupiah(amount)}…`, 'pay-undo')
    // Also for whoever left the page meanwhile: the money in hand isn't in the books.
    if (end !== 'elapsed') return showInfoSnackbar('Dibatalkan, belum ada yang disimpan')
    const invoiceIds = chosen.map(({ id }) => id)
    await pay({ memberId, invoiceIds, monthsAhead: months, amount, method, key })
  })

  // False where no months are offered. The same element stands above the amount when there are no
  // open bills, and below the method when there are.
  const payAhead = monthsAhead.length > 0 && (
    <MonthsAhead quotes={monthsAhead} value={ahead} onChange={chooseAhead} />
  )
  return (
    <PageFrame
      title="Terima pembayaran"
      testId="pay-form"
      bottom={
        <>
          {isTooMuch && (
            <SaveHint testId="pay-short">
              {fromCredit > 0
                ? `Dari saldo hanya bisa dibayar ${formatRupiah(fromCredit)}. Kurangi jumlahnya, atau pilih cara bayar lain.`
                : 'Saldo ini bukan milik yang ditagih. Pilih tagihan atau cara bayar lain.'}
            </SaveHint>
          )}
          {!isFromCredit && total > 0 && amount > total && (
            <SaveHint testId="pay-hint">
              Lebih {formatRupiah(amount - total)} dari tagihan, jadi saldo {creditOf}.
              {method === 'CASH' && ` Ada kembalian? Tulis ${formatRupiah(total)}.`}
            </SaveHint>
          )}
          {meant.length > 0 && (
            <SaveHint testId="pay-meant">
              Tagihan terlama dibayar dulu. Hanya untuk {meant.join(' dan ')}? Hapus centang yang lain.
            </SaveHint>
          )}
          <Text>Dipilih: {formatRupiah(total)}</Text>
          <MainAction
            icon={<SaveIcon />}
            onClick={() => save()}
            busy={save.busy}
            disabled={isTooMuch || hasNothingToPay}
            testId="pay-save"
          >
            {save.busy ? 'Menyimpan…' : 'Simpan & kirim kuitansi'}
          </MainAction>
        </>
      }
    >
      <Heading size="small">{payer}</Heading>
      {bills.length > 0 ? (
        <OpenBills bills={bills} ticked={ticked} onTick={tick} />
      ) : (
        <>
          <Text>
            {payAhead
              ? 'Semua tagihan yang terbit sudah lunas. Pilih berapa bulan yang dibayar.'
              : 'Tagihan ini sudah lunas.'}
          </Text>
          {payAhead}
        </>
      )}
      <RupiahAmountField
        label="Jumlah diterima"
        help={hasNothingToPay ? undefined : 'Boleh sebagian. Lebih dari tagihan jadi saldo.'}
        value={amount}
        onChange={setTypedAmount}
        testId="pay-amount"
      />
      <PaymentMethod form={form} value={method} onChange={setMethod} />
      {bills.length > 0 && payAhead}
      {chooseOther && <Button onClick={chooseOther}>Pilih {payerWord.toLowerCase()} lain</Button>}
    </PageFrame>
  )
}

/** Credit pays no more than what is asked of whoever has it. */
const payableFromCredit = (
  credits: readonly PayerCredit[],
  chosen: readonly KitInvoice[],
  ahead: number,
): number =>
  credits.reduce((sum, { amount, billIds, paysAhead }) => {
    // Each credit counts just the bills it names, so one payer's credit doesn't cover another's
    // bill.
    const own = chosen.filter(({ id }) => billIds.includes(id))
    const asked = own.reduce((rests, { rest }) => rests + rest, paysAhead ? ahead : 0)
    // The smaller of the two: a credit of 50 with 30 asked gives 30, another of 20 with 60 asked
    // gives 20, together 50.
    return sum + Math.min(amount, asked)
  }, 0)
