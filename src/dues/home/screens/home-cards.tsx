/*
 * Turns the figures of the signed-in officer's home into a column of cards, in the order of the
 * list at the end. The cards written here get the same props, keep no state of their own and work
 * out from `home` and `figures` whether they have anything to show. A tap leads on in one of two
 * ways: `openTab` switches to a tab beside the dashboard, while `push` or an opener from another
 * feature leads to a page or form. Figures may be absent, `money` and `bills` above all, so a card
 * checks them before it reads further.
 */
import CheckReportIcon from 'icon:approval'
import ApprovalIcon from 'icon:approval'
import TwiceIcon from 'icon:control_point_duplicate'
import ReliefEndIcon from 'icon:event_note'
import ClosingIcon from 'icon:lock_clock'
import MosqueIcon from 'icon:mosque'
import ReminderIcon from 'icon:notifications_active'
import ProofIcon from 'icon:receipt_long'
import LongUnpaidIcon from 'icon:schedule'
import SendIcon from 'icon:send'
import ReliefIcon from 'icon:volunteer_activism'
import type { ComponentType } from 'react'
import { Button } from '../../../page/buttons/button'
import type { Answer } from '../../../page/door'
import { FigureCard } from '../../../page/rows/figure-card'
import { ProgressBar } from '../../../page/rows/progress-bar'
import { push } from '../../../page/stack/stack'
import { groupKindEntry } from '../../../shared/group-kinds'
import { m5Texts } from '../../../shared/labels/cashbook'
import { formatAmountShort, formatRupiah } from '../../../shared/money'
import { formatPeriodLabel, periodLabel } from '../../../shared/periods'
import { ArisanGroupCard, OtherGroupCard } from '../../arisan/screens/arisan-group-card'
import { BillDetailScreen } from '../../bills/screens/bill-detail-screen'
import { billPeriodLabel } from '../../bills/screens/bill-row'
import { BillsOfMonthScreen } from '../../bills/screens/bills-of-month-screen'
import { DoubtfulBillsScreen } from '../../bills/screens/doubtful-bills-screen'
import { UnpaidRemindersScreen } from '../../bills/screens/unpaid-reminders-screen'
import { openBoxCountForm } from '../../cashbook/boxes/screens/box-count-form'
import { CollectorsCashCard } from '../../cashbook/collectors/screens/collectors-cash-card'
import { ExpenseDetailScreen } from '../../cashbook/screens/expense-detail-screen'
import { openClosing } from '../../closings/screens/closing-screen'
import { ActiveAnnouncementCards } from '../../community/announcements/screens/announcement-cards'
import { CampaignsCard } from '../../community/campaigns/screens/campaigns-card'
import { openLinkRequests } from '../../community/links/screens/link-requests-screen'
import { ReliefsScreen } from '../../community/reliefs/screens/reliefs-screen'
import { LongUnpaidScreen } from '../../members/screens/long-unpaid-screen'
import { MemberDetailScreen } from '../../members/screens/member-detail-screen'
import { NewsCard } from './news-card'
import { SetUpCard } from './set-up-card'

/**
 * Derived from the answer itself, so a changed field there shows up as a type error in the cards.
 */
export type Home = Answer<'home', 'page'>

export interface HomeCardProps {
  home: Home
  /**
   * The officer's home is drawn only when `figures` exists, so no card has to check for that
   * again.
   */
  figures: NonNullable<Home['figures']>
  /** Opens a tab of the home, that of the bills on a month; nothing where this kind of group lacks it. */
  openTab: (key: string, month?: string) => (() => void) | undefined
}

/**
 * In lower case because it stands inside sentences, such as the count of active members.
 */
export const memberWord = ({ kind }: Home) => groupKindEntry(kind).words.member.toLowerCase()

/**
 * Until the group is set up, the set-up card takes the place of the member count, so one of the
 * two is drawn in either case.
 */
const MembersCard = (props: HomeCardProps) =>
  props.figures.isSetUp ? <MembersFigure {...props} /> : <SetUpCard {...props} />

/**
 * Draws the member count with one of two additions: a bar of paid houses where houses are billed,
 * otherwise a line of text.
 */
function MembersFigure({ home, figures, openTab }: HomeCardProps) {
  const { activeMembers, houses, month, billDays, nobodyBilled } = figures
  const word = memberWord(home)
  const figure = `${activeMembers} ${word} aktif`
  const card = { figure, onClick: openTab('members'), testId: 'home-members' }
  // Missing `houses` and zero billable houses both fall through to the text below, so the bar is
  // never given a total of 0. With 30 of 40 paid, it gets `done` 30 and `total` 40.
  if (houses && houses.billable > 0) {
    const { paid, billable } = houses
    return (
      <FigureCard {...card}>
        <ProgressBar
          done={paid}
          total={billable}
          label={`${formatPeriodLabel(month)} · ${paid} dari ${billable} rumah lunas`}
          testId="home-paid"
        />
      </FigureCard>
    )
  }
  // With active members, `nobodyBilled` wins if it is set, then the sentence on the billing days,
  // and without either there is no detail. With 0 active members those are skipped for a hint on
  // which tab to add them from, named by the word that also labels that tab.
  const detail =
    activeMembers > 0
      ? (nobodyBilled ?? (billDays && `Tagihan bulanan dibuat ${billDays}.`))
      : `Belum ada ${word}. Tambah dari tab ${groupKindEntry(home.kind).words.payer}.`
  return <FigureCard {...card} detail={detail} />
}

/**
 * Shown to managers when bills of this month are ready or earlier ones were left unissued; both
 * can be true together.
 */
function ReadyBillsCard({ home, figures: { bills, month }, openTab }: HomeCardProps) {
  // Without `bills`, `ready` becomes 0 and `forgotten` undefined, so the next line ends the card.
  const { ready = 0, forgotten } = bills ?? {}
  if (!(ready || forgotten) || !home.canManage) return null
  // This month goes first. With 5 ready and 3 forgotten, the title counts 5, the detail mentions
  // the 3, and the tap opens this month. With 0 ready and 3 forgotten, the title has no number and
  // the tap opens the forgotten month.
  const firstMonth = ready > 0 ? month : forgotten?.month
  // The way in where `openTab` gives nothing, because this kind of group has no bills tab or the
  // officer may not see it.
  const openPage = () => push(() => <BillsOfMonthScreen firstMonth={firstMonth} />)
  return (
    <NewsCard
      urgent
      icon={<SendIcon />}
      title={
        ready > 0 ? `Tagihan ${formatPeriodLabel(month)} siap dikirim (${ready})` : 'Ada tagihan belum terbit'
      }
      detail={
        forgotten
          ? `Dari bulan sebelumnya ${forgotten.count} tagihan belum terbit. Pilih bulannya di Tagihan.`
          : 'Terbitkan semua, lalu kirim WA satu per satu'
      }
      onClick={openTab('bills', firstMonth) ?? openPage}
      testId="home-bills-ready"
    />
  )
}

/** What is missing from a fund stands there in full. */
const glanceAt = (balance: number) => (balance < 0 ? formatRupiah(balance) : formatAmountShort(balance))

/**
 * When the beginning balance is taken back, a fixed text replaces the list of funds, but the total
 * is still shown.
 */
function CashCard({ figures: { money }, openTab }: HomeCardProps) {
  if (!money) return null
  const { total, funds } = money.balances
  // Funds at 0 are dropped. The no-break spaces hold a fund's name and amount together, so that
  // lines tend to break between funds. Balances of 0, 200000 and -50000 give two parts: the first
  // shortened, the second written out in full.
  const inFunds = funds
    .filter(({ balance }) => balance !== 0)
    .map(({ name, balance }) => `${name}\u00a0${glanceAt(balance).replace(' ', '\u00a0')}`)
    .join(' · ')
  return (
    <FigureCard
      label="Saldo kas"
      figure={formatRupiah(total)}
      tone={total < 0 ? 'error' : undefined}
      detail={money.beginningIsTakenBack ? m5Texts.beginningTakenBackShort : inFunds}
      onClick={openTab('cash')}
      testId="home-cash"
    />
  )
}

/**
 * Needs all three: a group of kind `IBADAH`, a finished set-up and the right to count.
 */
const BoxButton = ({ home, figures }: HomeCardProps) =>
  home.kind === 'IBADAH' &&
  figures.isSetUp &&
  home.canCountBoxes && (
    <Button variant="filled" icon={<MosqueIcon />} onClick={openBoxCountForm} testId="home-box">
      Hitung kotak amal
    </Button>
  )

/**
 * A period found here proves that `money` exists, which is why `money.closingNews` below needs no
 * further check.
 */
function ClosingDueCard({ figures: { money } }: HomeCardProps) {
  const period = money?.closingDue
  if (!period) return null
  return (
    <NewsCard
      icon={<ClosingIcon />}
      title={`Tutup buku ${periodLabel(period)} siap`}
      detail={money.closingNews}
      onClick={() => openClosing(period)}
      testId="home-close-due"
    />
  )
}

/**
 * One card for each period, keyed by it, as several closings can wait at once. Without `money`
 * there is no list and so no card.
 */
const ClosingCheckCards = ({ figures: { money } }: HomeCardProps) =>
  money?.closingsToCheck.map(period => (
    <NewsCard
      key={period}
      urgent
      icon={<CheckReportIcon />}
      title={`Periksa laporan kas ${periodLabel(period)}`}
      onClick={() => openClosing(period)}
      testId={`home-close-check-${period}`}
    />
  ))

/**
 * The title counts all that wait, the detail names the first two, and the tap opens only the
 * first. With 5 waiting, the other 4 get their turn at the front as the list shrinks. The early
 * return guarantees that `waiting[0]` exists.
 */
function WaitingExpensesCard({ figures: { money } }: HomeCardProps) {
  const waiting = money?.waitingExpenses ?? []
  if (waiting.length === 0) return null
  return (
    <NewsCard
      icon={<ApprovalIcon />}
      title={`${waiting.length} uang keluar menunggu persetujuan`}
      detail={waiting
        .slice(0, 2)
        .map(({ purpose, amount }) => `${purpose} ${formatRupiah(amount)}`)
        .join(' · ')}
      onClick={() => push(() => <ExpenseDetailScreen expenseId={waiting[0].id} />)}
      testId="home-expense-waiting"
    />
  )
}

/**
 * The number in the title covers all requests, the detail just the first two; one without a member
 * code shows a dash in its place.
 */
function ProofsCard({ figures: { waitingProofs: requests } }: HomeCardProps) {
  if (requests.length === 0) return null
  return (
    <NewsCard
      urgent
      icon={<ProofIcon />}
      title={`Cek bukti transfer (${requests.length})`}
      detail={requests
        .slice(0, 2)
        .map(({ memberCode = '-', amount }) => `${memberCode} ${formatRupiah(amount)}`)
        .join(' · ')}
      onClick={openLinkRequests}
      testId="home-proofs"
    />
  )
}

/**
 * A single doubtful bill is named by payer and period and opens directly; from two on, the card
 * gives the number and opens the list.
 */
function DoubtfulBillsCard({ figures: { doubtfulBills: bills } }: HomeCardProps) {
  if (bills.length === 0) return null
  const [first] = bills
  const isOne = bills.length === 1
  return (
    <NewsCard
      urgent
      icon={<TwiceIcon />}
      title="Mungkin dicatat dua kali"
      detail={isOne ? `${first.payer} · ${billPeriodLabel(first)}` : `${bills.length} tagihan`}
      onClick={() =>
        push(() => (isOne ? <BillDetailScreen invoiceId={first.id} /> : <DoubtfulBillsScreen />))
      }
      testId="home-doubtful"
    />
  )
}

/**
 * Hidden only when nothing is open and nothing is due today. Reminders due today win the title:
 * with 3 due and 10 open it says 3, while the detail still gives the whole open amount.
 */
function UnpaidCard({ figures: { bills } }: HomeCardProps) {
  if (!bills || bills.openCount + bills.dueToday === 0) return null
  const { dueToday, openCount, openAmount } = bills
  return (
    <NewsCard
      icon={<ReminderIcon />}
      title={dueToday > 0 ? `Hari ini perlu diingatkan (${dueToday})` : `Belum bayar ${openCount} tagihan`}
      detail={`Belum bayar ${formatRupiah(openAmount)}`}
      onClick={() => push(() => <UnpaidRemindersScreen />)}
      testId="home-unpaid"
    />
  )
}

/**
 * The 3 months are only words here: the card takes the count as it comes, so another limit would
 * need this title changed too.
 */
function LongUnpaidCard({ home, figures: { longUnpaid } }: HomeCardProps) {
  if (longUnpaid === 0) return null
  return (
    <NewsCard
      icon={<LongUnpaidIcon />}
      title={`${longUnpaid} ${memberWord(home)} belum bayar 3 bulan atau lebih`}
      detail="Hanya terlihat di HP pengurus"
      onClick={() => push(() => <LongUnpaidScreen />)}
      testId="home-long-unpaid"
    />
  )
}

/**
 * The waiting reliefs arrive as finished texts, so the first two are joined without formatting.
 */
function WaitingReliefsCard({ figures: { waitingReliefs: waiting } }: HomeCardProps) {
  if (waiting.length === 0) return null
  return (
    <NewsCard
      icon={<ReliefIcon />}
      title={`${waiting.length} keringanan menunggu persetujuan Ketua`}
      detail={waiting.slice(0, 2).join(' · ')}
      onClick={() => push(() => <ReliefsScreen />)}
      testId="home-reliefs-waiting"
    />
  )
}

/**
 * Keyed by the relief and not by the member, so two reliefs of one member remain two cards, both
 * leading to that member.
 */
const EndingReliefCards = ({ figures }: HomeCardProps) =>
  figures.endingReliefs.map(({ id, memberId, text, detail }) => (
    <NewsCard
      key={id}
      icon={<ReliefEndIcon />}
      title={text}
      detail={detail}
      onClick={() => push(() => <MemberDetailScreen memberId={memberId} />)}
      testId={`home-relief-ending-${id}`}
    />
  ))

/** What stands on the home above the menu, in its order. Each card shows itself when it has something to say. */
export const homeCards: readonly ComponentType<HomeCardProps>[] = [
  ({ figures }) => <ActiveAnnouncementCards cards={figures.announcements} />,
  BoxButton,
  ({ figures }) => <OtherGroupCard {...figures.arisanGroup} />,
  MembersCard,
  ReadyBillsCard,
  CashCard,
  ClosingDueCard,
  ClosingCheckCards,
  WaitingExpensesCard,
  ProofsCard,
  DoubtfulBillsCard,
  UnpaidCard,
  ({ figures }) => <CollectorsCashCard holders={figures.cashHolders} />,
  ({ figures }) => <CampaignsCard {...figures.campaigns} onHome />,
  LongUnpaidCard,
  WaitingReliefsCard,
  EndingReliefCards,
  ({ figures }) => <ArisanGroupCard {...figures.arisanGroup} />,
]
