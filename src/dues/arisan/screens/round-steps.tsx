/*
 * Shows the one main button that fits the state of a round and runs the step behind it. The choice
 * depends on the ticked deposits, then on whether anything is billed, then on whether there is a
 * winner. Taking cash and handing over both ask for a confirmation before their action runs, while
 * finding a winner is left to the hooks in round-turn. The round itself comes in as a prop and is
 * not changed here.
 */
import DrawIcon from 'icon:casino'
import CashIcon from 'icon:payments'
import BillIcon from 'icon:receipt_long'
import HandOverIcon from 'icon:redeem'
import { useState } from 'react'
import { guardMoneyInShift } from '../../../cash/screens/money-in-guard'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { confirmDialog } from '../../../page/dialogs/dialogs'
import { type Answer, ask, useAction } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { MainAction } from '../../../page/frame/bottom-areas'
import { Stack } from '../../../page/layout/stacks'
import { NoticeCard } from '../../../page/rows/notice-card'
import { LabelValueRow } from '../../../page/rows/value-rows'
import { type Close, push } from '../../../page/stack/stack'
import { formatRupiah } from '../../../shared/money'
import { AccountShortage, GivingPlace } from '../../cashbook/screens/choice-section'
import type { Round } from './round-screen'
import { useChooseTurn, useDraw } from './round-turn'

interface NextStepProps {
  round: Round
  ticked: Round['deposits']
  /**
   * Passed to the cash action as its `then`. The ticks belong to the caller, and nothing here
   * clears them.
   */
  onPaid: () => void
}

/** Bill, take cash, draw, hand over. */
export function NextStep({ round, ticked, onPaid }: NextStepProps) {
  // The order of these checks matters. Ticks come first, so late deposits can still be taken after
  // the draw: with two ticked and a winner known, the button takes cash instead of handing over.
  if (ticked.length > 0) return <TakeCash round={round} ticked={ticked} onPaid={onPaid} />
  if (round.billed === 0) return <IssueDeposits round={round} />
  return round.winner ? <HandOver round={round} /> : <FindWinner round={round} />
}

function IssueDeposits({ round }: { round: Round }) {
  const issue = useAction('arisan', 'issueDeposits', { done: ids => `${ids.length} tagihan setoran terbit` })
  return (
    <MainAction icon={<BillIcon />} busy={issue.busy} onClick={() => issue(round.id)} testId="round-bill">
      Tagih setoran
    </MainAction>
  )
}

function TakeCash({ round, ticked, onPaid }: NextStepProps) {
  // Adds up the `rest` of each ticked deposit, where PayoutDialog adds up `amount`. Rests of 50000
  // and 30000 give 80000, and both the button and the question show this same text.
  const total = formatRupiah(ticked.reduce((sum, { rest }) => sum + rest, 0))
  const takeCash = useAction('arisan', 'takeCash', { done: paid => `${paid} setoran dicatat`, then: onPaid })
  const take = useTask(async () => {
    const question = { body: `Dari ${ticked.length} peserta.`, confirmTestId: 'round-cash-ok' }
    // The shift guard runs before the question, so nobody confirms an amount that the guard then
    // turns down. A no from either ends the task with nothing recorded.
    if (!(await guardMoneyInShift()) || !(await confirmDialog(`Terima tunai ${total}?`, 'Terima', question)))
      return
    // Only the round and the member ids go along. The total on the button is for reading and is
    // not sent, so changing how it is worked out does not change what is recorded.
    await takeCash(
      round.id,
      ticked.map(({ memberId }) => memberId),
    )
  })
  return (
    <MainAction icon={<CashIcon />} busy={take.busy} onClick={() => take()} testId="round-cash">
      Terima tunai {total}
    </MainAction>
  )
}

function FindWinner({ round }: { round: Round }) {
  const draw = useDraw(round)
  const choose = useChooseTurn(round)
  // Both hooks run on each render because React needs hooks in a fixed order, and only their
  // results are chosen between. A round drawn by hand gets the list of slots, any other the draw.
  const find = round.isDrawnByHand ? choose : draw
  return (
    <MainAction icon={<DrawIcon />} busy={find.busy} onClick={() => find()} testId="round-draw">
      {round.isDrawnByHand ? 'Catat hasil kocok' : 'Kocok'}
    </MainAction>
  )
}

function HandOver({ round }: { round: Round }) {
  const handOver = useTask(async () => {
    // The figures are asked for at each tap, before the dialog opens, so they include what was
    // booked since the page was loaded. The dialog then keeps them as they are until it closes.
    const question = await ask('arisan', 'payoutQuestion', round.id)
    await push<void>(close => <PayoutDialog round={round} question={question} close={close} />)
  })
  return (
    <MainAction icon={<HandOverIcon />} busy={handOver.busy} onClick={() => handOver()} testId="round-payout">
      Serahkan dana
    </MainAction>
  )
}

interface PayoutDialogProps {
  round: Round
  question: Answer<'arisan', 'payoutQuestion'>
  close: Close<void>
}

function PayoutDialog({
  round,
  question: { winner, collected, passedOn, spent, cut, deducted, envelope, accounts, ...question },
  close,
}: PayoutDialogProps) {
  // Starts with the account the question suggests. `question` is here what the destructuring left
  // over, which keeps its accountId apart from the state of the same name.
  const [accountId, setAccountId] = useState(question.accountId)
  // Undefined when no account has the chosen id, and AccountShortage is then given no account.
  const account = accounts.find(({ id }) => id === accountId)
  const payOut = useAction('arisan', 'payOut', { done: 'Dana diserahkan', then: () => close() })
  // Whether a single account could pay the whole envelope. With 500000 to hand over and balances
  // of 300000 and 250000 none can, so the advice to move money first is passed on. If one of them
  // can, choosing it is enough and the advice is left out, even while a smaller account is
  // selected.
  const isInOneAccount = accounts.some(({ balance }) => balance >= envelope)
  // What all deposits should bring, less what came in. Ten deposits of 100000 with 800000
  // collected leave 200000, which brings up the warning below; at zero there is none.
  const missing = round.deposits.reduce((sum, { amount }) => sum + amount, 0) - collected
  return (
    <DialogFrame
      title={`Serahkan dana ke ${winner.names}?`}
      confirmLabel="Serahkan"
      confirmTestId="round-payout-ok"
      busy={payOut.busy}
      onConfirm={() => payOut(round.id, accountId)}
      onCancel={close}
      hint={
        <AccountShortage
          account={account}
          amount={envelope}
          advice={isInOneAccount ? undefined : 'Uangnya di dua akun? Catat dulu "Pindah akun kas".'}
        />
      }
    >
      <Stack gap="none">
        <LabelValueRow label="Terkumpul" value={formatRupiah(collected)} />
        {passedOn > 0 && (
          <LabelValueRow label="Susulan yang sudah diserahkan" value={formatRupiah(-passedOn)} />
        )}
        {spent > 0 && <LabelValueRow label="Sudah dibelanjakan" value={formatRupiah(-spent)} />}
        {cut > 0 && <LabelValueRow label="Potongan konsumsi" value={formatRupiah(-cut)} />}
        {deducted > 0 && (
          <LabelValueRow label="Setorannya yang belum dibayar" value={formatRupiah(-deducted)} />
        )}
        <LabelValueRow label="Isi amplop" value={formatRupiah(envelope)} emphasis testId="round-envelope" />
      </Stack>
      {missing > 0 && (
        <NoticeCard tone="warning" testId="round-missing">
          Setoran {formatRupiah(missing)} belum masuk dan tidak ikut diserahkan.
        </NoticeCard>
      )}
      <GivingPlace
        title="Dibayar dari"
        places={accounts}
        value={accountId}
        onChange={setAccountId}
        testId="round-account"
        balanceTestId="round-account-balance"
      />
    </DialogFrame>
  )
}
