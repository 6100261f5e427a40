/*
 * Draws the three choices of the payment form: which open bills, which method and how many months
 * ahead. None of them keeps state; each shows the value it is given and reports a tap, and the
 * form works out the sums from that.
 */
import type { Answer } from '../../../page/door'
import { ChoiceChipRow } from '../../../page/fields/choice-chips'
import { CheckRow } from '../../../page/fields/choice-rows'
import { Note } from '../../../page/layout/text'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { type BillPaymentMethod, billNotes, billPaymentMethodLabel } from '../../../shared/labels/billing'
import { formatRupiah } from '../../../shared/money'
import { formatPeriodLabel } from '../../../shared/periods'
import type { MonthsAheadQuote } from '../answers/payment-form'
import type { KitInvoice } from '../kit-invoices'
import { billPeriodLabel, ofFormer } from './bill-row'

interface OpenBillsProps {
  bills: readonly KitInvoice[]
  /**
   * Ids of bills. One that isn't among `bills` has no row here.
   */
  ticked: readonly string[]
  onTick: (id: string, isTicked: boolean) => void
}

export const OpenBills = ({ bills, ticked, onTick }: OpenBillsProps) => (
  <RowGroup>
    {bills.map(bill => (
      <CheckRow
        key={bill.id}
        label={`${bill.number} · ${billPeriodLabel(bill)}`}
        detail={[`Sisa ${formatRupiah(bill.rest)}`, ...ofFormer(bill)].join(' · ')}
        value={ticked.includes(bill.id)}
        onChange={isTicked => onTick(bill.id, isTicked)}
        testId={`pay-bill-${bill.number}`}
      />
    ))}
  </RowGroup>
)

interface PaymentMethodProps {
  form: Pick<Answer<'bills', 'paymentForm'>, 'methods' | 'credits' | 'handsCashOver'>
  value: BillPaymentMethod
  onChange: (method: BillPaymentMethod) => void
}

export function PaymentMethod({ form, value, onChange }: PaymentMethodProps) {
  const { methods, credits, handsCashOver } = form
  // What all credits hold together, shown on the chip. It can be more than credit may pay towards
  // the chosen bills, which the form works out by itself.
  const credit = credits.reduce((sum, { amount }) => sum + amount, 0)
  // Also true of an empty list, as `every` is.
  const onlyCash = methods.every(method => method === 'CASH')
  const labelOf = (method: BillPaymentMethod) =>
    method === 'SALDO' ? `Saldo ${formatRupiah(credit)}` : billPaymentMethodLabel(method)
  return (
    <>
      <SectionHeader title="Cara bayar" />
      <ChoiceChipRow
        label="Cara bayar"
        options={methods.map(method => ({ value: method, label: labelOf(method) }))}
        value={value}
        onChange={onChange}
        testId="pay-method"
      />
      {onlyCash && handsCashOver && <Note>{billNotes.cashOnly}</Note>}
    </>
  )
}

interface MonthsAheadProps {
  /**
   * `value` has to be one of these very objects, not a copy: `choose` compares by identity to find
   * out whether the tapped choice is already taken.
   */
  quotes: readonly MonthsAheadQuote[]
  /** None when only open bills are paid. */
  value?: MonthsAheadQuote
  /**
   * Called without a quote when the choice is taken back.
   */
  onChange: (quote?: MonthsAheadQuote) => void
}

/** A second tap on a choice takes it back. */
export function MonthsAhead({ quotes, value, onChange }: MonthsAheadProps) {
  // The chips carry the months as text, so they are compared as text. With the quote for 3 months
  // chosen, '3' finds nothing, as that quote is passed over, and undefined goes out; '6' finds its
  // own quote.
  const choose = (months: string) =>
    onChange(quotes.find(quote => quote !== value && String(quote.months) === months))
  return (
    <>
      <SectionHeader title="Bayar di muka" />
      <ChoiceChipRow
        label="Bayar di muka"
        options={quotes.map(({ months }) => ({ value: String(months), label: `${months} bulan` }))}
        value={value ? String(value.months) : null}
        onChange={choose}
        testId="pay-prepay"
      />
      {value && <Note testId="pay-prepay-note">{describeQuote(value)}</Note>}
    </>
  )
}

/**
 * Needs at least one period, in order of time, as the first and the last are read unchecked. A
 * single one is named alone, without 'sampai'.
 */
function describeQuote({ periods, total }: MonthsAheadQuote): string {
  const first = formatPeriodLabel(periods[0].period)
  const last = formatPeriodLabel(periods.at(-1)!.period)
  const months = periods.length > 1 ? `${first} sampai ${last}` : first
  return `${periods.length} bulan (${months}) ${formatRupiah(total)}, harga bulan ini.`
}
