/*
 * Shows the bills of one month with their sums, a status filter and the steps that are due. The
 * chosen month is the key of the `ofMonth` answer, which brings the bills, the sums and the
 * officer's rights together. The filter works on those bills without asking again and narrows only
 * the list; `Steps` and the filter's counts keep working on the whole month. From `Steps` the way
 * leads on to the sending queue, to taking a payment and to the reminders.
 */
import ChatIcon from 'icon:chat'
import BellIcon from 'icon:notifications'
import PaymentsIcon from 'icon:payments'
import SendIcon from 'icon:send'
import { useState } from 'react'
import { ActionRow, Button } from '../../../page/buttons/button'
import { confirmDialog } from '../../../page/dialogs/dialogs'
import { type Answer, useAction, useAnswer } from '../../../page/door'
import { ChipLine, ChoiceChipRow } from '../../../page/fields/choice-chips'
import { SelectField } from '../../../page/fields/select-field'
import { PageFrame } from '../../../page/frame/frame'
import { Stack } from '../../../page/layout/stacks'
import { Note } from '../../../page/layout/text'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { NoticeCard } from '../../../page/rows/notice-card'
import { LabelValueRow } from '../../../page/rows/value-rows'
import { push } from '../../../page/stack/stack'
import { type BillStatus, billNotes, billStatuses } from '../../../shared/labels/billing'
import { formatRupiah } from '../../../shared/money'
import { formatPeriodLabel } from '../../../shared/periods'
import { CampaignsCard } from '../../community/campaigns/screens/campaigns-card'
import type { KitInvoice } from '../kit-invoices'
import { BillList } from './bill-list'
import { ReceivePaymentScreen } from './receive-payment-screen'
import { UnpaidRemindersScreen } from './unpaid-reminders-screen'
import { WaSendQueueScreen } from './wa-send-queue-screen'

/**
 * `ALL` is no status of a bill, only the filter's word for leaving everything in.
 */
type Filter = BillStatus | 'ALL'

interface BillsOfMonthScreenProps {
  /**
   * Read once as the starting month; choosing another in the field does not go back to the caller.
   */
  firstMonth?: string
  /** `null` on the home's tab. */
  header?: null
}

/** How a month stands, and what is to be done with its bills. */
export function BillsOfMonthScreen({ firstMonth, header }: BillsOfMonthScreenProps) {
  // May be undefined until somebody chooses. The field therefore shows `month` from the answer,
  // which names the month actually on display.
  const [chosenMonth, chooseMonth] = useState(firstMonth)
  const [filter, setFilter] = useState<Filter>('ALL')
  // `rights` gathers what is not named here, among it `canManage` and `canTakePayment`, and is
  // spread into `Steps`. A field newly named in this list no longer reaches it.
  const { month, months, bills, billed, paid, campaigns, words, whyEmpty, missingPrices, ...rights } =
    useAnswer('bills', 'ofMonth', chosenMonth)
  const shown = filter === 'ALL' ? bills : bills.filter(({ status }) => status === filter)
  // The filter goes back to all bills because the next month may have none in the chosen status.
  // Its chip would then be missing and the list empty without a visible cause.
  const changeMonth = (next: string) => {
    chooseMonth(next)
    setFilter('ALL')
  }
  return (
    <PageFrame title="Tagihan" header={header} testId="bills-month">
      <CampaignsCard {...campaigns} />
      <SelectField
        label="Bulan"
        compact
        options={months.map(value => ({ value, label: `Tagihan ${formatPeriodLabel(value)}` }))}
        value={month}
        onChange={changeMonth}
        testId="bills-period"
      />
      <Stack gap="none">
        <LabelValueRow label="Ditagih bulan ini" value={formatRupiah(billed)} emphasis />
        <LabelValueRow label="Sudah dibayar" value={formatRupiah(paid)} />
      </Stack>

      {missingPrices && (
        <NoticeCard tone="warning" testId="bills-missing-prices">
          {missingPrices}
        </NoticeCard>
      )}
      <Steps bills={bills} {...rights} />
      <ChipLine>
        <StatusFilter bills={bills} value={filter} onChange={setFilter} />
      </ChipLine>
      {bills.length === 0 && (
        <EmptyStateText text={`Belum ada tagihan ${formatPeriodLabel(month)}. ${whyEmpty ?? ''}`} />
      )}
      {shown.length > 0 && (
        <>
          <BillList bills={shown} blockWord={words.block} />
          <Note centered>{shown.length} tagihan</Note>
        </>
      )}
    </PageFrame>
  )
}

/**
 * The filter's state lives in the screen; this part only reports the next value.
 */
interface StatusFilterProps {
  bills: readonly KitInvoice[]
  value: Filter
  onChange: (filter: Filter) => void
}

/** Only what occurs; a second tap on a status shows all again. */
function StatusFilter({ bills, value, onChange }: StatusFilterProps) {
  // Counts over the whole month. With 12 bills, 7 of them `SENT` and 5 `PAID`, the chips are
  // "Semua (12)" and one each with (7) and (5); statuses that count 0 get no chip.
  const countOf = (code: BillStatus) => bills.filter(({ status }) => status === code).length
  return (
    <ChoiceChipRow<Filter>
      label="Status"
      options={[
        { value: 'ALL', label: `Semua (${bills.length})` },
        ...billStatuses
          .map(({ code, label }) => ({ value: code, label, count: countOf(code) }))
          .filter(({ count }) => count > 0)
          .map(option => ({ value: option.value, label: `${option.label} (${option.count})` })),
      ]}
      value={value}
      onChange={next => onChange(next === value ? 'ALL' : next)}
      testId="bills-filter"
    />
  )
}

/**
 * Taken from the type of the answer, so a change to these fields there shows up here when
 * compiling.
 */
type StepsProps = Pick<Answer<'bills', 'ofMonth'>, 'bills' | 'canManage' | 'canTakePayment'>

/** What the month's bills wait for, and the ways to their money. */
function Steps({ bills, canManage, canTakePayment }: StepsProps) {
  // The queue gets a fixed list of ids as it stands when opened, either from the button below or
  // after issuing.
  const openQueue = (invoiceIds: string[]) => push(() => <WaSendQueueScreen invoiceIds={invoiceIds} />)
  // `openQueue` takes the ids that the action hands to `then`, not the `ready` list, so issuing
  // leads straight on to sending.
  const issueAll = useAction('bills', 'issueAll', { then: openQueue })
  // Matches one status exactly. Bills in `CHECK` are therefore not in `ready` and stay behind when
  // all ready ones are issued.
  const idsOf = (code: BillStatus) => bills.filter(({ status }) => status === code).map(({ id }) => id)
  const ready = idsOf('READY')
  const issued = idsOf('ISSUED')
  // The question and the action use the same `ready` list, so the number confirmed is the number
  // of ids sent. Declining changes nothing.
  const issue = async () => {
    const confirmed = await confirmDialog(`Terbitkan ${ready.length} tagihan?`, 'Terbitkan', {
      body: billNotes.issue,
      confirmTestId: 'bills-issue-ok',
    })
    if (confirmed) await issueAll(ready)
  }
  // The buttons follow different conditions: issuing needs `canManage` and a ready bill, the queue
  // only an issued bill, and taking money `canTakePayment`. The way to the reminders is there for
  // everyone, also in a month without bills.
  return (
    <>
      {canManage && ready.length > 0 && (
        <Button
          variant="filled"
          icon={<SendIcon />}
          onClick={issue}
          busy={issueAll.busy}
          testId="bills-issue-all"
        >
          Terbitkan semua yang siap ({ready.length})
        </Button>
      )}
      <ActionRow>
        {issued.length > 0 && (
          <Button icon={<ChatIcon />} onClick={() => openQueue(issued)} testId="bills-queue">
            Kirim WA tagihan ({issued.length})
          </Button>
        )}

        {canTakePayment && (
          <Button
            icon={<PaymentsIcon />}
            onClick={() => push<void>(close => <ReceivePaymentScreen close={close} />)}
            testId="bills-receive"
          >
            Terima pembayaran
          </Button>
        )}
        <Button
          icon={<BellIcon />}
          onClick={() => push(() => <UnpaidRemindersScreen />)}
          testId="bills-unpaid"
        >
          Belum bayar & pengingat
        </Button>
      </ActionRow>
    </>
  )
}
