/*
 * Lets the user choose which items of a sale come back, how the money is returned and why, and
 * saves the refund. The choices are kept by sale line; the lines made from them go both to the
 * preview, which supplies the figures and any refusal, and to the refund itself. The screen
 * computes no amounts of its own. Once saved, it closes with the result and the chosen method.
 */
import ReturnIcon from 'icon:undo'
import { useState } from 'react'
import { guardMoneyInShift } from '../../cash/screens/money-in-guard'
import { Button } from '../../page/buttons/button'
import { noCredentials, SupervisorApproval } from '../../page/dialogs/approval'
import { type Answer, useAction, useAnswer } from '../../page/door'
import { useOneAtATime } from '../../page/feedback'
import { SwitchRow } from '../../page/fields/choice-rows'
import { useForm } from '../../page/fields/form'
import { SegmentedChoice } from '../../page/fields/segmented-choice'
import { Stepper } from '../../page/fields/stepper'
import { TextField } from '../../page/fields/text-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { Card, Stack } from '../../page/layout/stacks'
import { Note, Text } from '../../page/layout/text'
import { useIsWideLayout } from '../../page/look/window-size'
import { NoticeCard, SaveHint } from '../../page/rows/notice-card'
import { SectionHeader } from '../../page/rows/section-header'
import type { Close } from '../../page/stack/stack'
import { formatShortDateTime } from '../../shared/dates'
import { formatRupiah } from '../../shared/money'
import { formatRefundQty } from '../../shared/quantities'
import type { RefundMethod } from '../corrections/refund'
import type { RefundLineInput } from '../corrections/refund-plan'
import { RefundFigures, type SavedRefund } from './refund-saved-dialog'
import { NO_RIGHT_TO_VOID } from './void-sale-screen'

type RefundableSale = Answer<'sales', 'refundForm'>

export function RefundSaleScreen({ saleId, close }: { saleId: string; close: Close<SavedRefund> }) {
  const sale = useAnswer('sales', 'refundForm', saleId)
  const { form, field } = useForm(
    () => ({
      idempotencyKey: `refund-${crypto.randomUUID()}`,
      method: sale.wayBack,
      reason: '',
      credentials: noCredentials,
    }),
    'refund',
  )
  const { method } = form
  // Keyed by the id of the sale line. Lines that nobody touched have no entry and get a default
  // when drawn.
  const [choices, setChoices] = useState<Record<string, RefundLineInput>>({})
  // A line stepped back to 0 keeps its entry, and with it the restock choice, but is neither
  // previewed nor refunded.
  const lines = Object.values(choices).filter(({ qtyMilli }) => qtyMilli > 0)
  const preview = useAnswer('sales', 'previewRefund', saleId, lines)
  // The method is added to the result for whoever opened the screen.
  const refund = useAction('sales', 'refund', { then: result => close({ ...result, method }) })
  const saveRefund = useOneAtATime(async () => {
    // The shift matters when cash really leaves the drawer. A refund of 50,000 on a sale that
    // still owes 50,000 has no payout, so it skips the guard even with cash chosen.
    if (method === 'CASH' && preview.payout > 0 && !(await guardMoneyInShift())) return
    await refund({ ...form, saleId, lines })
  })
  // Built once and placed by layout: at the bottom on a narrow window, in the detail column on a
  // wide one.
  const panel = (
    <>
      <RefundPreview {...preview} method={method} />
      <MainAction
        icon={<ReturnIcon />}
        busy={saveRefund.busy}
        disabled={preview.total < 1}
        onClick={saveRefund}
        testId="refund-save"
      >
        {saveRefund.busy ? 'Menyimpan…' : 'Simpan retur'}
      </MainAction>
    </>
  )
  const isWide = useIsWideLayout()
  return (
    <PageFrame
      title={`Retur ${sale.number}`}
      testId="refund-form"
      bottom={!isWide && panel}
      detail={
        <PageFrame header={null} maxWidth={380}>
          {panel}
        </PageFrame>
      }
    >
      <Stack gap="none">
        <Text strong>
          {[sale.number, formatShortDateTime(sale.at), sale.customer].filter(Boolean).join(' · ')}
        </Text>
        <Note>
          Total {formatRupiah(sale.total)}
          {sale.refunded > 0 && ` · sudah diretur ${formatRupiah(sale.refunded)}`}
        </Note>
      </Stack>
      <SectionHeader title="Barang yang dikembalikan" />
      {sale.lines.map(line => (
        <RefundLineCard
          key={line.id}
          line={line}
          choice={choices[line.id] ?? { saleItemId: line.id, qtyMilli: 0, restock: true }}
          onChange={choice => setChoices(others => ({ ...others, [line.id]: choice }))}
        />
      ))}
      <WayBack sale={sale} {...field('method')} />
      <TextField label="Alasan retur" hint="mis. kemasan bocor" {...field('reason')} />
      {sale.needsSupervisor && <SupervisorApproval reason={NO_RIGHT_TO_VOID} {...field('credentials')} />}
    </PageFrame>
  )
}

interface RefundLineCardProps {
  line: RefundableSale['lines'][number]
  choice: RefundLineInput
  onChange: (choice: RefundLineInput) => void
}

/**
 * Holds no state: each change goes up as a whole new choice, copied from the current one so that
 * quantity and restock don't overwrite each other.
 */
function RefundLineCard({ line, choice, onChange }: RefundLineCardProps) {
  const { remaining, unit } = line
  const { qtyMilli, restock } = choice
  // The check on remaining keeps the extra controls away from a line that was returned in full
  // before.
  const isChosen = qtyMilli > 0 && remaining > 0
  return (
    <Card title={line.name}>
      <Stepper
        label={
          remaining > 0
            ? `Dibeli ${line.bought} · bisa diretur ${formatRefundQty(unit, remaining)}`
            : 'Sudah diretur semua'
        }
        value={qtyMilli}
        onChange={qtyMilli => onChange({ ...choice, qtyMilli })}
        max={remaining}
        step={line.step}
        format={milli => (milli > 0 ? formatRefundQty(unit, milli) : '0')}
        testId="refund-qty"
      />
      {isChosen && qtyMilli < remaining && (
        <Button variant="text" onClick={() => onChange({ ...choice, qtyMilli: remaining })}>
          Semua
        </Button>
      )}
      {isChosen && line.canRestock && (
        <SwitchRow
          label="Kembali ke stok"
          value={restock}
          onChange={restock => onChange({ ...choice, restock })}
        />
      )}
    </Card>
  )
}

const methods = [
  { value: 'CASH', label: 'Tunai' },
  { value: 'TRANSFER', label: 'Transfer' },
  { value: 'STORE_CREDIT', label: 'Saldo' },
] as const

interface WayBackProps {
  sale: RefundableSale
  value: RefundMethod
  onChange: (method: RefundMethod) => void
  testId: string
}

/**
 * Takes value, onChange and testId from the form field and passes them straight on to the
 * segmented choice.
 */
function WayBack({ sale, ...choice }: WayBackProps) {
  const title = 'Uang dikembalikan lewat'
  // An entry for each method that can be chosen; a new method needs its text here as well.
  const explanations = {
    CASH: 'Diambil dari laci kas shift Anda.',
    TRANSFER: 'Dicatat keluar dari rekening bank toko.',
    STORE_CREDIT: `Ditambahkan ke saldo ${sale.customer ?? 'pelanggan'} untuk belanja berikutnya.`,
  }
  // Store credit needs a customer to hold it, so a sale without one offers cash and transfer.
  const options = methods.filter(({ value }) => sale.hasCustomer || value !== 'STORE_CREDIT')
  return (
    <>
      <SectionHeader title={title} />
      <SegmentedChoice label={title} options={options} {...choice} />
      <Note>{explanations[choice.value]}</Note>
      {sale.owed !== undefined && (
        <NoticeCard tone="info">
          Transaksi ini masih punya piutang {formatRupiah(sale.owed)}: nilai retur memotong piutang lebih
          dulu, hanya kelebihannya yang dikembalikan.
        </NoticeCard>
      )}
    </>
  )
}

/**
 * A refusal comes first, since it explains why there is nothing to save; the hint to choose items
 * would mislead there. The figures are shown when neither applies.
 */
function RefundPreview({ refusal, ...figures }: Answer<'sales', 'previewRefund'> & { method: RefundMethod }) {
  if (refusal) return <SaveHint tone="error">{refusal}</SaveHint>
  if (figures.total < 1)
    return <SaveHint tone="info">Pilih barang & jumlah yang dikembalikan dengan tombol +.</SaveHint>
  return (
    <Stack gap="none">
      <RefundFigures {...figures} />
    </Stack>
  )
}
