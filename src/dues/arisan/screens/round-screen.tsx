/*
 * Shows one round and lets an officer work on it: deposits, turn, late money, payouts and draws,
 * with the next step at the bottom. One `round` answer feeds all the parts; the only state here is
 * the list of ticked members. Ticks are set in `Deposits`, checked against the answer in
 * `RoundScreen`, and passed to `NextStep`, which clears them through `onPaid`. Warnings come
 * first, when a pot was handed over more than once or its winner was also paid in another round.
 */
import { useState } from 'react'
import { Button } from '../../../page/buttons/button'
import { type Answer, useAnswer } from '../../../page/door'
import { CheckRow } from '../../../page/fields/choice-rows'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import { FigureCard } from '../../../page/rows/figure-card'
import { ListRow } from '../../../page/rows/list-row'
import { NoticeCard } from '../../../page/rows/notice-card'
import { ProgressBar } from '../../../page/rows/progress-bar'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { StatusChip } from '../../../page/rows/status-chip'
import { push } from '../../../page/stack/stack'
import { formatDateLong } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import { BillDetailScreen } from '../../bills/screens/bill-detail-screen'
import { ExpenseDetailScreen } from '../../cashbook/screens/expense-detail-screen'
import { ExpenseFormScreen } from '../../cashbook/screens/expense-form-screen'
import { NextStep } from './round-steps'
import { DrawHistory, RoundTurn } from './round-turn'

export type Round = Answer<'arisan', 'round'> & { id: string }

/** One meeting of an arisan: who has paid, whose turn it is, and the one step that comes next. */
export function RoundScreen({ roundId }: { roundId: string }) {
  // The id is added because `Round` is the answer plus its id, and the parts below get the round
  // as one object.
  const round = { ...useAnswer('arisan', 'round', roundId), id: roundId }
  // Holds ids and not deposits, so that a fresh answer brings its own amounts and no old copy is
  // used.
  const [tickedIds, setTickedIds] = useState<readonly string[]>([])
  // Worked out anew in each render, so a member whose deposit has been settled in the meantime
  // drops out even though the id is still in the list. With A and B ticked and B's `rest` now 0,
  // only A goes to `NextStep`.
  const ticked = round.deposits.filter(({ memberId, rest }) => rest > 0 && tickedIds.includes(memberId))
  const { billed, settled, collected, expenses, winner, alsoPaidIn } = round
  return (
    <PageFrame
      title={round.title}
      subtitle={formatDateLong(round.meetOn)}
      testId="arisan-round"
      bottom={
        hasNextStep(round, ticked) && (
          <NextStep round={round} ticked={ticked} onPaid={() => setTickedIds([])} />
        )
      }
    >
      {expenses.length > 1 && (
        <NoticeCard tone="warning" title="Diserahkan lebih dari sekali" testId="round-twice">
          Lebih dari satu HP mencatat serah dana putaran ini. Periksa di bawah, lalu batalkan yang tidak
          benar.
        </NoticeCard>
      )}
      {alsoPaidIn.length > 0 && (
        <NoticeCard tone="warning" title="Satu nomor menerima dua kali" testId="round-slot-twice">
          Dana putaran {alsoPaidIn.join(', ')} juga diserahkan kepada {winner?.names}. Periksa, lalu batalkan
          serah dana yang tidak benar.
        </NoticeCard>
      )}
      <FigureCard
        label="Setoran terkumpul"
        figure={formatRupiah(collected)}
        detail={describePot(round)}
        testId="round-collected"
      >
        {billed > 0 && (
          <ProgressBar done={settled} total={billed} label={`${settled} dari ${billed} peserta lunas`} />
        )}
      </FigureCard>
      <RoundTurn round={round} />
      <LateDeposits round={round} />
      {expenses.length > 0 && <Payouts expenses={expenses} />}
      {round.deposits.length > 0 && <Deposits round={round} ticked={tickedIds} onTick={setTickedIds} />}
      <DrawHistory draws={round.draws} />
    </PageFrame>
  )
}

function describePot({ billed, spent }: Round): string | undefined {
  // Comes first: a round without bills says so even when something was already spent from it.
  if (billed === 0) return 'Setoran belum ditagih.'
  return spent ? `Sudah dibelanjakan ${formatRupiah(spent)}` : undefined
}

/**
 * Ticked deposits call for a step even after the payout, as money can still come in late. Without
 * ticks, only a round that has no payout has one: with 0 bills it takes `canBill`, with 8 bills
 * `canManage`.
 */
const hasNextStep = ({ payout, billed, canBill, canManage }: Round, ticked: Round['deposits']): boolean =>
  ticked.length > 0 || (payout === undefined && (billed === 0 ? canBill : canManage))

/** What the winner still gets. */
function LateDeposits({ round: { title, late, winner, canManage } }: { round: Round }) {
  // Without late money there is no card.
  if (!late) return null
  const { amount, fundId, period } = late
  // Fills in the expense form beforehand. The period matters most: `listOutlays` reads an expense
  // with an arisan period as passed on to that round, and `listRoundMoney` then takes it off what
  // is due, so 50,000 passed on lowers `due` by 50,000. The payee is cut at 60 characters and the
  // note at 120. `as const` keeps the category a literal and not just a string.
  const known = {
    amount,
    fundId,
    period,
    category: 'SERAH_ARISAN',
    payee: winner?.names.slice(0, 60),
    note: `Setoran menyusul ${title}`.slice(0, 120),
    hasNoReceipt: true,
    noReceiptReason: 'Diserahkan langsung ke pemenang',
  } as const
  // The notice is there for everybody who sees the round, but the button only for those who
  // `canManage`.
  return (
    <NoticeCard
      tone="info"
      title={`${formatRupiah(amount)} masuk setelah dana diserahkan`}
      action={
        canManage && (
          <Button
            onClick={() => push<void>(close => <ExpenseFormScreen close={close} known={known} />)}
            testId="round-late-expense"
          >
            Catat uang keluar
          </Button>
        )
      }
      testId="round-late"
    >
      Uang ini milik {winner?.names ?? 'pemenang putaran ini'}. Serahkan, lalu catat sebagai uang keluar.
    </NoticeCard>
  )
}

/**
 * Lists the round's payout expenses one by one and doesn't add them up, so that after the warning
 * about a double payout each can be opened and compared.
 */
const Payouts = ({ expenses }: Pick<Round, 'expenses'>) => (
  <RowGroup>
    {expenses.map(({ id, number, amount }) => (
      <ListRow
        key={id}
        title="Serah dana"
        detail={number}
        amount={formatRupiah(amount)}
        onClick={() => push(() => <ExpenseDetailScreen expenseId={id} />)}
        testId={`round-expense-${number}`}
      />
    ))}
  </RowGroup>
)

interface DepositsProps {
  round: Round
  ticked: readonly string[]
  /**
   * Takes a change and not a finished list: each tick then builds on the latest state, and two
   * quick ticks don't overwrite each other.
   */
  onTick: (change: (before: readonly string[]) => readonly string[]) => void
}

function Deposits({ round: { deposits, canTakeMoney }, ticked, onTick }: DepositsProps) {
  // Empty for those who may not take money, so they see each deposit as a plain row. Of 10
  // deposits with 4 unpaid, an officer who may gets 4 rows to tick and 6 plain ones; others get 10
  // plain ones.
  const toTick = deposits.filter(({ rest }) => canTakeMoney && rest > 0)
  // What is left over, so that each deposit shows exactly once. It can hold unpaid ones too, which
  // is why the chip below still looks at `rest`.
  const others = deposits.filter(deposit => !toTick.includes(deposit))
  // Replaces the earlier ticks with all the members that can be ticked, so none is in the list
  // twice. It is offered only when there is more than one.
  const tickAll = (
    <Button
      variant="text"
      onClick={() => onTick(() => toTick.map(({ memberId }) => memberId))}
      testId="round-tick-all"
    >
      Pilih semua
    </Button>
  )
  return (
    <>
      <SectionHeader
        title={toTick.length > 0 ? 'Yang bayar tunai' : 'Setoran'}
        trailing={toTick.length > 1 && tickAll}
      />
      {toTick.length > 0 && <Note>Yang bayar lewat transfer dicatat di Beranda, "Terima bayar".</Note>}
      <RowGroup>
        {toTick.map(({ memberId, code, label, rest }) => (
          <CheckRow
            key={memberId}
            label={label}
            detail={`Belum bayar ${formatRupiah(rest)}`}
            value={ticked.includes(memberId)}
            onChange={on =>
              onTick(before => (on ? [...before, memberId] : before.filter(id => id !== memberId)))
            }
            testId={`round-tick-${code}`}
          />
        ))}
        {others.map(({ billId, code, label, amount, rest }) => (
          <ListRow
            key={billId}
            title={label}
            detail={formatRupiah(amount)}
            trailing={
              <StatusChip
                label={rest > 0 ? 'Belum bayar' : 'Lunas'}
                tone={rest > 0 ? 'warning' : 'success'}
              />
            }
            onClick={() => push(() => <BillDetailScreen invoiceId={billId} />)}
            testId={`round-deposit-${code}`}
          />
        ))}
      </RowGroup>
    </>
  )
}
