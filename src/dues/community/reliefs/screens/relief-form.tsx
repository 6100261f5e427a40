/*
 * Collects a request for one member and sends it to wait for the chair. Loading gives the fees
 * that have a price for this member, the present month and the last month already billed. Choices
 * are kept as text in the form state, and `save` turns them into the hundredths and month keys
 * that `requestVivovRelief` expects. The real checks happen there, so the form sends incomplete
 * input too and leaves the refusal to it.
 */
import SendIcon from 'icon:send'
import { useAction, useAnswer } from '../../../../page/door'
import { RupiahAmountField } from '../../../../page/fields/amount-field'
import { MonthChips } from '../../../../page/fields/dates/month-chips'
import { useForm } from '../../../../page/fields/form'
import { TextField } from '../../../../page/fields/text-field'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Note } from '../../../../page/layout/text'
import { SaveHint } from '../../../../page/rows/notice-card'
import { SectionHeader } from '../../../../page/rows/section-header'
import type { Close } from '../../../../page/stack/stack'
import { reliefSettings } from '../../../../shared/labels/community'
import { formatRupiah } from '../../../../shared/money'
import { addMonthsToKey, formatPeriodLabel, nextMonthKey } from '../../../../shared/periods'
import { ChoiceSection } from '../../../cashbook/screens/choice-section'
import type { ReliefForm } from '../reliefs'

/**
 * Stands among the numbers of months as a value that none of them uses; `save` looks for it before
 * it counts any months.
 */
const OPEN_ENDED = '0'

const forms = [
  { value: 'FREE', label: 'Bebas vivov' },
  { value: 'PERCENT', label: 'Potongan persen' },
  { value: 'AMOUNT', label: 'Potongan rupiah' },
] as const

/**
 * Values are text, so the default number of months is turned into text as well to match one of
 * these.
 */
const lengths = [
  ...['3', '6', '12'].map(value => ({ value, label: `${value} bulan` })),
  { value: OPEN_ENDED, label: 'Sampai diakhiri' },
]

/** Asks the chair to lower one fee of one member. */
export function ReliefFormScreen({ memberId, close }: { memberId: string; close: Close<void> }) {
  const { memberCode, month, lastIssuedMonth, fees } = useAnswer('reliefs', 'form', memberId)
  // Starts with the first fee, half price, from next month. Without any fee the code is empty, and
  // the button that sends stays disabled.
  const initial = {
    fee: fees.at(0)?.code ?? '',
    mode: 'PERCENT' as ReliefForm,
    pct: '50',
    amount: 0,
    from: nextMonthKey(month),
    months: String(reliefSettings.defaultMonths),
    reason: '',
  }
  // `field` ties an input to its value by name, while `change` sets one directly, as the reason
  // chips do.
  const { form, field, change } = useForm(initial, 'rf')
  const request = useAction('reliefs', 'request', {
    done: 'Keringanan diajukan. Menunggu persetujuan Ketua.',
    then: () => close(),
  })
  // Sends amount and percentage together; `checkedSize` keeps the one that fits the form. "50"
  // becomes 5000, while an empty text or "12,5" becomes 0, which is refused for a percentage. Six
  // months from 2025-06 give 2025-11 as the last month, since the first one counts.
  const save = () =>
    request({
      memberId,
      feeCode: form.fee,
      form: form.mode,
      reason: form.reason,
      amount: form.amount,
      bps: /^\d+$/.test(form.pct.trim()) ? Number(form.pct) * 100 : 0,
      fromPeriod: form.from,
      ...(form.months === OPEN_ENDED
        ? { openEnded: true }
        : { untilPeriod: addMonthsToKey(form.from, Number(form.months) - 1) }),
    })
  // The hint appears when the chosen start is not after the last issued month: with bills out
  // until 2025-07, a start in 2025-07 shows it and one in 2025-08 doesn't. The month chips begin
  // at the present month, though the next is preselected. The reason chips and the text field
  // below them share one value, so a picked reason can still be edited.
  return (
    <PageFrame
      title={`Keringanan ${memberCode}`}
      testId="relief-form"
      bottom={
        <>
          {lastIssuedMonth && form.from <= lastIssuedMonth && (
            <SaveHint tone="info">
              Tagihan sampai {formatPeriodLabel(lastIssuedMonth)} sudah terbit dan tidak berubah.
            </SaveHint>
          )}
          <MainAction
            icon={<SendIcon />}
            disabled={fees.length === 0}
            busy={request.busy}
            onClick={save}
            testId="rf-save"
          >
            Ajukan ke Ketua
          </MainAction>
        </>
      }
    >
      <ChoiceSection
        {...field('fee')}
        title="Untuk vivov"
        options={fees.map(({ code, label, price }) => ({
          value: code,
          label: `${label} ${formatRupiah(price)}`,
        }))}
      />
      {fees.length === 0 && <Note>Golongan ini belum punya vivov wajib.</Note>}
      <ChoiceSection {...field('mode')} title="Bentuk" options={forms} />
      {form.mode === 'PERCENT' && <TextField {...field('pct')} label="Potongan" suffix="%" kind="digits" />}
      {form.mode === 'AMOUNT' && <RupiahAmountField {...field('amount')} label="Potongan per bulan" />}
      <SectionHeader title="Mulai" />
      <MonthChips {...field('from')} label="Mulai" first={month} count={4} />
      <ChoiceSection {...field('months')} title="Lama" options={lengths} />
      <ChoiceSection
        title="Alasan"
        options={reliefSettings.reasons.map(reason => ({ value: reason, label: reason }))}
        value={form.reason}
        onChange={reason => change({ reason })}
        testId="rf-reason"
      />
      <TextField {...field('reason')} label="Alasan (wajib)" testId="rf-reason-text" />
      <Note>
        Keringanan berlaku sesudah disetujui Ketua. Laporan kas untuk warga hanya menulis jumlah rumah yang
        mendapat keringanan, tanpa nama.
      </Note>
    </PageFrame>
  )
}
