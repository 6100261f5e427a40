/*
 * Plays out the latest hours of the sample group: two cash payments, a campaign with gifts, a
 * transfer proof, an arisan round and an announcement. Each function takes the same `SampleGroup`
 * and sets its shared clock back before it writes, so that the entries spread over the hours
 * instead of falling on one moment. Most records go through the same services that the program
 * offers elsewhere; only the link requests are inserted as rows.
 */
import { unpaidRest } from '../../billing/invoices'
import { insertRow } from '../../core/database'
import { stableIdFromKey } from '../../core/ids'
import { nowIso } from '../../core/time'
import { listArisanRounds } from '../../dues/arisan/arisans'
import { createArisan } from '../../dues/arisan/create-arisan'
import { issueArisanRoundDeposits, payArisanDepositsInCash } from '../../dues/arisan/deposits'
import { payOutArisanRound } from '../../dues/arisan/payouts'
import { drawArisanRound } from '../../dues/arisan/turns'
import { listOpenDuesInvoices } from '../../dues/bills/dues-invoices'
import { payMemberInvoices } from '../../dues/bills/pay-member-invoices'
import { createAnnouncement } from '../../dues/community/announcements/announcements'
import { createCampaign } from '../../dues/community/campaigns/create-campaign'
import { recordCampaignDonation } from '../../dues/community/campaigns/donations'
import { announcementTemplates } from '../../shared/labels/community'
import { nextMonthKey } from '../../shared/periods'
import type { SampleGroup } from './founding'
import { sampleOfficers } from './residents'

/** What has happened in the last hours, and so waits on the home. */
export const todaysEvents = [collectAtTwoDoors, startCampaign, sendTransferProof, holdArisan, announceWorkDay]

const HOUR = 60

/**
 * Lists the open bills of the month at `months[3]` with the clock at 0, then has the collector
 * take the full unpaid rest of the first two in cash. The first is paid three hours back and the
 * second two. With fewer open bills, fewer are paid. The key holds the invoice id, so the two
 * payments never share one.
 */
function collectAtTwoDoors({ collector, clock, months, today }: SampleGroup): void {
  clock.setBack(0)
  const unpaid = listOpenDuesInvoices(collector).filter(({ invoice }) => invoice.period === months[3])
  unpaid.slice(0, 2).forEach(({ invoice }, index) => {
    clock.setBack((3 - index) * HOUR)
    payMemberInvoices(collector, {
      invoiceIds: [invoice.id],
      amount: unpaidRest(invoice),
      method: 'CASH',
      key: `contoh-${sampleOfficers.collector.username}-${invoice.id}`,
      paidOn: today,
    })
  })
}

/** Without a house the giver stays unnamed. */
const gifts: { amount: number; house?: string }[] = [
  { amount: 100_000, house: 'C-12' },
  { amount: 150_000, house: 'A-3' },
  { amount: 200_000 },
  { amount: 50_000, house: 'B-5' },
  { amount: 25_000, house: 'D-2' },
  { amount: 100_000 },
]

/**
 * The campaign is created five hours back, before its first gift at four, because each gift needs
 * the campaign's id.
 */
function startCampaign(group: SampleGroup): void {
  const { context, clock, members, months } = group
  const name = 'Perbaikan pos ronda Blok C'
  clock.setBack(5 * HOUR)
  const campaignId = createCampaign(context, {
    name,
    purpose: 'Untuk atap, cat, dan lampu pos ronda',
    mandatory: false,
    minIdr: 10_000,
    targetIdr: 2_500_000,
    target: { mode: 'SEMUA' },
    dueOn: `${nextMonthKey(months[3])}-28`,
  })
  // Two gifts share an hour: indexes 0 and 1 fall four hours back, 2 and 3 three, 4 and 5 two.
  // Even indexes are cash and odd ones transfers. Together they make 625,000, a quarter of the
  // target.
  gifts.forEach(({ amount, house }, index) => {
    clock.setBack((4 - Math.floor(index / 2)) * HOUR)
    recordCampaignDonation(context, {
      campaignId,
      key: `contoh-pos-${index}`,
      amount,
      method: index % 2 ? 'TRANSFER' : 'CASH',
      memberId: house && members[house].id,
      anonymous: !house,
    })
  })
  // This gift of 50,000 is only a request and isn't recorded as a donation, so it comes on top of
  // the 625,000.
  clock.setBack(HOUR)
  const gift = { campaignId, campaignName: name, amount: 50_000, anonymous: false }
  addSampleLinkRequest(group, 'sumbang', 'SUMBANG', members['C-15'].id, gift)
}

function sendTransferProof(group: SampleGroup): void {
  group.clock.setBack(2 * HOUR)
  const open = listOpenDuesInvoices(group.context)
  // C-12 is preferred; if that house has nothing open, the first member with an open bill sends
  // the proof, and if nobody has one, there is no proof.
  const sender = open.find(({ memberCode }) => memberCode === 'C-12') ?? open.at(0)
  if (!sender) return
  // The proof covers every open bill of the sender in the list, and its amount is the sum of their
  // unpaid rests, so the two agree.
  const bills = open.filter(({ memberId }) => memberId === sender.memberId).map(({ invoice }) => invoice)
  addSampleLinkRequest(group, 'bukti', 'BUKTI', sender.memberId, {
    invoiceIds: bills.map(({ id }) => id),
    amount: bills.reduce((sum, bill) => sum + unpaidRest(bill), 0),
    note: 'Transfer dari BRI',
  })
}

/** Written directly: only the server makes such rows. */
function addSampleLinkRequest(
  { context, members }: SampleGroup,
  key: string,
  kind: string,
  memberId: string,
  payload: object,
): void {
  // Read once, so that the three time columns are equal. The callers set the clock back before
  // they call.
  const now = nowIso()
  insertRow(context.db, 'vivov_link_requests', {
    id: stableIdFromKey(`contoh-tautan|${key}`),
    member_id: memberId,
    kind,
    payload_json: JSON.stringify(payload),
    file_ids_json: JSON.stringify([`contoh-${key}`]),
    typed_name: Object.values(members).find(({ id }) => id === memberId)?.contactName,
    at: now,
    created_at: now,
    updated_at: now,
  })
}

/** With it the fifth of six always wins. */
const FIXED_DRAW = 2026

/**
 * Runs one round from start to payout. The order matters: deposits are issued before they are
 * paid, and the winner is drawn before the payout. Six slots with one member each bring 6 ×
 * 100,000 = 600,000 in deposits. `FIXED_DRAW` picks its known winner among six, so another number
 * of participants may change who wins.
 */
function holdArisan({ context, clock, members, today }: SampleGroup): void {
  const inBlock = Object.values(members).filter(({ block }) => block === 'C')
  const participants = inBlock.slice(0, 6).map(({ id }) => id)
  clock.setBack(90)
  const arisanId = createArisan(context, {
    name: 'Arisan Ibu-Ibu Blok C',
    amount: 100_000,
    firstOn: today,
    every: 'MONTH',
    order: 'KOCOK',
    lateRule: 'POTONG',
    cut: 0,
    disclaimerAccepted: true,
    slots: participants.map(id => [id]),
  })
  const [round] = listArisanRounds(context.db, arisanId)
  issueArisanRoundDeposits(context, round.id)
  payArisanDepositsInCash(context, round.id, participants)
  clock.setBack(60)
  drawArisanRound(context, round.id, FIXED_DRAW)
  clock.setBack(50)
  payOutArisanRound(context, round.id)
}

function announceWorkDay({ context, clock }: SampleGroup): void {
  // The template has to exist under this code: without it there is nothing to take `code` and
  // `title` from, and the sample stops with an error.
  const { code, title } = announcementTemplates.find(({ code }) => code === 'KERJA_BAKTI')!
  clock.setBack(30)
  createAnnouncement(context, {
    level: 'INFO',
    template: code,
    title,
    body: 'Kerja bakti membersihkan selokan hari Minggu jam 07.00, kumpul di pos ronda Blok C. Mohon membawa cangkul atau sapu lidi.',
  })
}
