/*
 * Shows one sale with its receipt, payment proof and refunds, and starts corrections on it. A
 * single answer feeds the whole page, and its actions field decides whether the correction buttons
 * appear at all. Refunding and voiding open as screens on the page stack, and a finished refund
 * leads on to the saved-refund dialog. The receipt buttons work apart from this and request the
 * printable receipt on their own.
 */
import BlockIcon from 'icon:block'
import PrintIcon from 'icon:print'
import ShareIcon from 'icon:share'
import ReturnIcon from 'icon:undo'
import type { CSSProperties } from 'react'
import { Button, ButtonRow } from '../../page/buttons/button'
import { type Answer, ask, useAnswer } from '../../page/door'
import { useTask } from '../../page/feedback'
import { PageFrame } from '../../page/frame/frame'
import { Card } from '../../page/layout/stacks'
import { Note } from '../../page/layout/text'
import { printPaper, useHasPrinter } from '../../page/printing'
import { EmptyStateText } from '../../page/rows/empty-state'
import { NoticeCard } from '../../page/rows/notice-card'
import { SectionHeader } from '../../page/rows/section-header'
import { shareText } from '../../page/sharing'
import { push } from '../../page/stack/stack'
import { formatRupiah } from '../../shared/money'
import { PaymentProofSection } from './payment-proof-section'
import { RefundSaleScreen } from './refund-sale-screen'
import { RefundNoteButton, RefundSavedDialog, type SavedRefund } from './refund-saved-dialog'
import styles from './sale-detail-screen.module.css'
import { VoidSaleScreen } from './void-sale-screen'

/**
 * The detail answer is either a text or the sale itself. Taking the string out leaves the shape
 * that the page works with after its early return.
 */
export type SaleDetail = Exclude<Answer<'sales', 'detail'>, string>

export function SaleDetailScreen({ saleId }: { saleId: string }) {
  const sale = useAnswer('sales', 'detail', saleId)
  // A string answer is a message to show in place of the sale. This return also narrows the type,
  // so everything below may read the sale's fields. The hook stands above it and therefore runs on
  // both paths.
  if (typeof sale === 'string')
    return (
      <PageFrame title="Transaksi">
        <EmptyStateText text={sale} />
      </PageFrame>
    )
  // The cast is needed because CSSProperties does not know custom properties such as --columns,
  // which hands the receipt's column count to the stylesheet. The pre element keeps the spaces and
  // line breaks that align the receipt text. Refund totals get their minus sign here, so total is
  // expected to be a positive amount.
  return (
    <PageFrame
      title={sale.number}
      testId="sale-detail"
      maxWidth={520}
      bottom={
        <>
          {sale.actions && <Corrections saleId={saleId} {...sale.actions} />}
          <ReceiptButtons saleId={saleId} number={sale.number} />
        </>
      }
    >
      {sale.voidReason && (
        <NoticeCard tone="error" icon={<BlockIcon />} title="Transaksi dibatalkan" testId="sale-voided">
          Alasan: {sale.voidReason}
        </NoticeCard>
      )}
      <Card>
        <div className={styles.paper} style={{ '--columns': sale.columns } as CSSProperties}>
          <pre data-testid="sale-receipt">{sale.receipt}</pre>
        </div>
      </Card>
      <PaymentProofSection saleId={saleId} sale={sale} />
      {sale.refunds.length > 0 && <SectionHeader title="Retur" />}
      {sale.refunds.map(({ id, number, total, detail }) => (
        <Card key={id} title={`${number} · -${formatRupiah(total)}`} testId="sale-refund-card">
          <Note>{detail}</Note>
          <RefundNoteButton refundId={id} number={number} copy />
        </Card>
      ))}
    </PageFrame>
  )
}

/**
 * Takes the actions spread out as props. NonNullable fits because the page renders this only when
 * the sale has actions.
 */
function Corrections({ saleId, ...actions }: { saleId: string } & NonNullable<SaleDetail['actions']>) {
  // The two rights are independent. With canVoid false and canRefund true, the note explains the
  // missing void and the refund button still shows; with both false only the note remains. A
  // correctedElsewhere text takes precedence over the sentence built from voidBlockReason.
  const { canRefund, canVoid, voidBlockReason, correctedElsewhere } = actions
  async function openRefundFromDetail() {
    // The promise settles with what the refund screen passes to close. Leaving that screen without
    // a refund gives nothing, and then the dialog below must not open.
    const refund = await push<SavedRefund>(close => <RefundSaleScreen saleId={saleId} close={close} />)
    if (refund) await push(close => <RefundSavedDialog refund={refund} close={close} />)
  }
  const openVoidFromDetail = () => push(close => <VoidSaleScreen saleId={saleId} close={close} />)
  return (
    <>
      {!canVoid && (
        <Note testId="sale-block">
          {correctedElsewhere ?? `Batalkan tidak tersedia: ${voidBlockReason}.`}
        </Note>
      )}
      {(canRefund || canVoid) && (
        <ButtonRow>
          {canRefund && (
            <Button icon={<ReturnIcon />} onClick={openRefundFromDetail} testId="sale-refund">
              Retur
            </Button>
          )}
          {canVoid && (
            <Button icon={<BlockIcon />} destructive onClick={openVoidFromDetail} testId="sale-void">
              Batalkan
            </Button>
          )}
        </ButtonRow>
      )}
    </>
  )
}

function ReceiptButtons({ saleId, number }: { saleId: string; number: string }) {
  const hasPrinter = useHasPrinter()
  // Called anew on each press, so neither button works with a receipt kept from an earlier one.
  const receipt = () => ask('printing', 'saleReceipt', saleId)
  // Sharing needs only the text of the answer, whereas printing below takes the whole of it.
  const share = useTask(async () => shareText((await receipt()).text, `Struk ${number}`))
  const print = useTask(async () => printPaper(await receipt()))
  // Sharing stays possible without a printer, while reprinting is disabled. The refund note
  // differs: there one button changes its role.
  return (
    <ButtonRow>
      <Button icon={<ShareIcon />} busy={share.busy} onClick={share} testId="sale-share">
        Bagikan
      </Button>
      <Button
        icon={<PrintIcon />}
        busy={print.busy}
        disabled={!hasPrinter}
        onClick={print}
        testId="sale-print"
      >
        Cetak ulang
      </Button>
    </ButtonRow>
  )
}
