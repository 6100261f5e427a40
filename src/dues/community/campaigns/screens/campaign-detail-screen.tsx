/*
 * Shows one campaign with its progress, bills and gifts, and offers the steps that the officer's
 * rights allow. One answer, `detail`, feeds the whole page, and the parts below receive slices of
 * it. Issuing bills leads straight on to the WhatsApp queue, while finishing, cancelling and
 * moving the leftover first ask in a dialog or sheet and then call their action. The progress line
 * is also exported for use in other lists.
 */
import ChatIcon from 'icon:chat'
import LeftoverIcon from 'icon:money_bag'
import SendIcon from 'icon:send'
import GiftIcon from 'icon:volunteer_activism'
import { Button, ButtonRow } from '../../../../page/buttons/button'
import { askReason, confirmDialog } from '../../../../page/dialogs/dialogs'
import { chooseFromSheet } from '../../../../page/dialogs/sheets'
import { type Answer, useAction, useAnswer } from '../../../../page/door'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Card } from '../../../../page/layout/stacks'
import { Note, Text } from '../../../../page/layout/text'
import { ListRow } from '../../../../page/rows/list-row'
import { LongList } from '../../../../page/rows/long-list'
import { ProgressBar } from '../../../../page/rows/progress-bar'
import { SectionHeader } from '../../../../page/rows/section-header'
import { push } from '../../../../page/stack/stack'
import { formatDayMonthShort, formatShortDateTime } from '../../../../shared/dates'
import type { BillStatus } from '../../../../shared/labels/billing'
import { wrongIncomeNote } from '../../../../shared/labels/cashbook'
import { campaignKindLabel, campaignStatusLabel } from '../../../../shared/labels/community'
import { formatRupiah } from '../../../../shared/money'
import { BillList } from '../../../bills/screens/bill-list'
import { WaSendQueueScreen } from '../../../bills/screens/wa-send-queue-screen'
import type { CampaignContribution, CampaignProgress } from '../progress'
import { CampaignDonationScreen } from './donation-screen'
import { CampaignInviteScreen } from './invite-screen'

/**
 * Taken from the door's answer, so the props below follow whatever `loadCampaignDetail` returns.
 */
type Detail = Answer<'campaigns', 'detail'>

export const openCampaign = (campaignId: string) =>
  push(() => <CampaignDetailScreen campaignId={campaignId} />)

const openQueue = (invoiceIds: string[]) => push(() => <WaSendQueueScreen invoiceIds={invoiceIds} />)

/** How a campaign stands, and every step that is open to this officer: above its lists, which can be long. */
export function CampaignDetailScreen({ campaignId }: { campaignId: string }) {
  // `bills` and `leftover` can be absent, and their parts of the page then disappear. What remains
  // in `rights` are the flags that open or hide each step.
  const { campaign, bills, gifts, leftover, ...rights } = useAnswer('campaigns', 'detail', campaignId)
  const idsOf = (wanted: BillStatus) =>
    (bills ?? []).filter(({ status }) => status === wanted).map(({ id }) => id)
  // Without the right to steer this stays empty, which also frees the bottom button for recording
  // a gift. With 3 ready and 2 issued bills, a steering officer sees "Terbitkan & kirim WA (3)" at
  // the bottom and "Kirim WA tagihan (2)" in the page; another officer sees just the second, plus
  // the gift button if allowed.
  const ready = rights.canSteer ? idsOf('READY') : []
  const issued = idsOf('ISSUED')
  // The ids that `issueAll` answers go to `openQueue`, so the queue holds what was issued and not
  // simply what was asked for.
  const issue = useAction('bills', 'issueAll', { then: openQueue })
  // The donation screen gets `close` so that it can take itself off the stack when it is done.
  const takeGift = () => push<void>(close => <CampaignDonationScreen campaignId={campaignId} close={close} />)
  const invite = () => push(() => <CampaignInviteScreen campaignId={campaignId} />)
  return (
    <PageFrame
      title={campaign.name}
      testId="campaign-detail"
      bottom={
        ready.length > 0 ? (
          <MainAction
            icon={<SendIcon />}
            busy={issue.busy}
            onClick={() => issue(ready)}
            testId="campaign-issue"
          >
            Terbitkan & kirim WA ({ready.length})
          </MainAction>
        ) : (
          rights.canTakeGift && (
            <MainAction icon={<GiftIcon />} onClick={takeGift} testId="campaign-gift">
              Catat sumbangan
            </MainAction>
          )
        )
      }
    >
      <Summary campaign={campaign} />
      {issued.length > 0 && (
        <Button icon={<ChatIcon />} onClick={() => openQueue(issued)} testId="campaign-queue">
          Kirim WA tagihan ({issued.length})
        </Button>
      )}
      {rights.canInvite && (
        <Button icon={<ChatIcon />} onClick={invite} testId="campaign-invite">
          Ajak lewat WA
        </Button>
      )}
      {/* Without it, "Selesai" on a campaign that was just saved reads as the way out of the page. */}
      {rights.canSteer && <SectionHeader title="Akhiri vivov khusus ini" />}
      {leftover && <LeftoverButton campaign={campaign} leftover={leftover} />}
      {rights.canSteer && <EndButtons campaign={campaign} />}
      {bills && <Bills bills={bills} isRunning={campaign.status === 'AKTIF'} />}
      {gifts.length > 0 && (
        <>
          <SectionHeader title={`Sumbangan (${gifts.length})`} />
          {rights.canSeeSales && <Note>{wrongIncomeNote}</Note>}
          <LongList items={gifts} keyOf={({ id }) => id} row={giftRow} />
        </>
      )}
    </PageFrame>
  )
}

/** With a bar where the campaign has a target. */
export const CampaignProgressLine = ({
  progress,
  testId,
}: {
  /**
   * Its `percent` is rounded down and capped at 100. With a target of Rp1.000.000, Rp999.999 gives
   * 99, so the bar is not full before the target is met, and Rp1.500.000 gives 100 while the text
   * still tells the whole sum.
   */
  progress: CampaignProgress
  testId?: string
}) =>
  progress.percent === null ? (
    <Text testId={testId}>{progress.text}</Text>
  ) : (
    <ProgressBar done={progress.percent} total={100} label={progress.text} testId={testId} />
  )

/**
 * `overdue` is true only while the campaign runs and only after the due day: on the day itself the
 * date is still muted, and the next day it turns red. An ended campaign shows its date without the
 * warning.
 */
function Summary({ campaign: { mandatory, status, purpose, dueOn, progress } }: Pick<Detail, 'campaign'>) {
  return (
    <Card
      title={`${campaignKindLabel(mandatory)} · ${campaignStatusLabel(status)}`}
      testId="campaign-summary"
    >
      <Text>{purpose}</Text>
      <CampaignProgressLine progress={progress} testId="campaign-progress" />
      {dueOn && (
        <Text tone={progress.overdue ? 'error' : 'muted'}>
          Batas waktu {formatDayMonthShort(dueOn)}
          {progress.overdue && ', sudah lewat'}
        </Text>
      )}
      {progress.targetReached && (
        <Text tone="success" strong>
          Target tercapai.
        </Text>
      )}
    </Card>
  )
}

/**
 * An empty list has two readings. While the campaign runs it means that nobody was priced above
 * Rp0; after the end, drafts may have existed and been removed, so the note says only that none
 * was issued.
 */
const Bills = ({ bills, isRunning }: { bills: NonNullable<Detail['bills']>; isRunning: boolean }) => (
  <>
    <SectionHeader title={`Tagihan (${bills.length})`} />
    {bills.length > 0 ? (
      <BillList bills={bills} blockWord={null} />
    ) : (
      <Note>
        {isRunning ? 'Tidak ada tagihan: semua sasaran bernominal Rp0.' : 'Tidak ada tagihan yang terbit.'}
      </Note>
    )}
  </>
)

/**
 * The amount is already less any refund, and a nameless giver's label was replaced in the query,
 * so nothing needs hiding here.
 */
const giftRow = ({ id, donorLabel, at, amount }: CampaignContribution) => (
  <ListRow
    icon={<GiftIcon />}
    title={donorLabel}
    detail={formatShortDateTime(at)}
    amount={formatRupiah(amount)}
    testId={`gift-${id}`}
  />
)

interface LeftoverButtonProps extends Pick<Detail, 'campaign'> {
  /**
   * The page renders the button only when there is a leftover, so null is ruled out here.
   */
  leftover: NonNullable<Detail['leftover']>
}

/**
 * One action does both steps for a running campaign: `moveCampaignLeftover` finishes it by itself,
 * so `finish` must not be called first from here.
 */
function LeftoverButton({ campaign, leftover: { amount, funds } }: LeftoverButtonProps) {
  const move = useAction('campaigns', 'moveLeftover', { done: 'Vivov khusus selesai, sisa dana dipindah' })
  const chooseFund = async () => {
    // Only a running campaign with bills is confirmed first, because finishing it deletes the
    // drafts. For the others the choice of a fund is the only question.
    if (campaign.status === 'AKTIF' && campaign.mandatory && !(await confirmFinish(campaign))) return
    // The sum in the title is the one loaded with the page. The move reads the fund's balance
    // again, so the amount moved can differ if money came in or went out meanwhile.
    const fundId = await chooseFromSheet(
      `Pindah sisa ${formatRupiah(amount)} ke`,
      funds.map(({ id, name }) => ({ value: id, label: name, testId: `leftover-${id}` })),
    )
    // Nothing is finished or moved when no fund was chosen.
    if (fundId) await move(campaign.id, fundId)
  }
  return (
    <Button icon={<LeftoverIcon />} busy={move.busy} onClick={chooseFund} testId="campaign-leftover">
      {campaign.status === 'AKTIF' ? 'Selesai & pindah' : 'Pindah'} sisa dana {formatRupiah(amount)}
    </Button>
  )
}

/**
 * Says what `endCampaign` does to bills, so the two must change together.
 */
const DRAFTS_GO = 'Draf tagihan dihapus. Tagihan yang sudah terbit tetap bisa dibayar.'

const GIFTS_STAY = 'Sumbangan baru tidak diterima lagi. Uang yang terkumpul tetap di pos dananya.'

/**
 * Shared by the finish button and the leftover button, so both give the same warning. The part
 * about drafts is added only where there can be bills.
 */
const confirmFinish = ({ mandatory }: Detail['campaign']) =>
  confirmDialog('Selesaikan vivov khusus?', 'Selesai', {
    body: mandatory ? `${GIFTS_STAY} ${DRAFTS_GO}` : GIFTS_STAY,
    confirmTestId: 'campaign-done-ok',
  })

/**
 * Shown only to an officer who can steer. Each button has its own action, and so its own busy
 * state.
 */
function EndButtons({ campaign }: Pick<Detail, 'campaign'>) {
  const { id } = campaign
  const finish = useAction('campaigns', 'finish', { done: 'Vivov khusus selesai' })
  const cancel = useAction('campaigns', 'cancel', { done: 'Vivov khusus dibatalkan' })
  const onFinish = async () => {
    if (await confirmFinish(campaign)) await finish(id)
  }
  const confirmCancel = async () => {
    // The reason is sent along and ends up in the audit log. `endCampaign` refuses one shorter
    // than 3 characters after trimming, whatever the dialog let through.
    const reason = await askReason('Batalkan vivov khusus ini?', 'Batalkan', {
      body: campaign.mandatory ? `${DRAFTS_GO} Yang belum dibayar tidak ditagih lagi.` : GIFTS_STAY,
      destructive: true,
    })
    // Without a reason no call is made, and the campaign goes on running.
    if (reason) await cancel(id, reason)
  }
  return (
    <ButtonRow>
      <Button busy={finish.busy} onClick={onFinish} testId="campaign-done">
        Selesai
      </Button>
      <Button variant="text" destructive busy={cancel.busy} onClick={confirmCancel} testId="campaign-cancel">
        Batalkan
      </Button>
    </ButtonRow>
  )
}
