/*
 * Settles whose turn a round is and shows the result. Two hooks hold the steps, one drawing at
 * random and one choosing a slot from a list, and each asks the user before it calls its action.
 * The main button in round-steps and the smaller buttons here use the same hooks, so the questions
 * are the same in both places. RoundTurn decides which changes to offer from the round's state and
 * the user's rights, and DrawHistory lists the turns given so far.
 */
import DrawIcon from 'icon:casino'
import SwapIcon from 'icon:swap_horiz'
import { Button, ButtonRow } from '../../../page/buttons/button'
import { askReason, confirmDialog } from '../../../page/dialogs/dialogs'
import { pickFromList } from '../../../page/dialogs/pick-sheets'
import { useAction } from '../../../page/door'
import { useOneAtATime } from '../../../page/feedback'
import { Note } from '../../../page/layout/text'
import { FigureCard } from '../../../page/rows/figure-card'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { push } from '../../../page/stack/stack'
import { formatShortDateTime } from '../../../shared/dates'
import { slotLabel } from '../../../shared/labels/arisan'
import { DrawWinnerPage } from './draw-winner-page'
import type { Round } from './round-screen'

/** Asks first: a draw stays on record, and a stray tap would show a winner to nobody. */
export function useDraw({ id, winner, choices }: Round) {
  const draw = useAction('arisan', 'draw')
  return useOneAtATime(async () => {
    const body = winner
      ? `Hasil sebelumnya (${winner.names}) tetap tercatat di riwayat.`
      : `${choices.length} nomor ikut dikocok. Perlihatkan layar kepada peserta.`
    const isSure = await confirmDialog(winner ? 'Kocok ulang?' : 'Kocok sekarang?', 'Kocok', {
      body,
      confirmTestId: 'round-draw-ok',
    })
    // Not as the action's `then`: the button that asked is gone once there is a winner.
    if (isSure && (await draw(id))) push<void>(close => <DrawWinnerPage roundId={id} close={close} />)
  })
}

/** Gives the turn to another slot, or notes who was drawn by hand. */
export function useChooseTurn({ id, winner, choices }: Round) {
  const chooseTurn = useAction('arisan', 'chooseTurn', { done: 'Giliran dicatat' })
  return useOneAtATime(async () => {
    // Inside the mapping `id` is the slot's and hides the round's, which the action below needs. A
    // choice that has a round already says so in its detail, because picking it swaps the two
    // turns.
    const slotId = await pickFromList({
      title: winner ? 'Berikan giliran kepada' : 'Nomor yang keluar',
      options: choices.map(({ id, no, names, round }) => ({
        value: id,
        label: `${slotLabel(no)} · ${names}`,
        detail: round ? `Bertukar dengan putaran ${round}` : undefined,
      })),
      searchLabel: 'Cari nomor atau nama',
      testId: 'round-choice',
    })
    // Without a picked slot nothing is recorded.
    if (!slotId) return
    // Only a swap needs a reason. Noting the first winner passes an empty text, so the check below
    // has to compare with undefined: a plain truth check would stop each first noting.
    const reason = winner ? await askReason('Tukar giliran', 'Tukar') : ''
    if (reason !== undefined) await chooseTurn(id, slotId, reason)
  })
}

export function RoundTurn({ round }: { round: Round }) {
  const { winner, payout, expenses, order, isDrawnByHand, choices, canManage } = round
  // Both hooks are called even when neither button is offered, since React needs them in the same
  // order on each render.
  const draw = useDraw(round)
  const choose = useChooseTurn(round)
  // A payout fixes the turn, so from then on neither a new draw nor a swap is offered, whatever
  // the user's rights.
  const canChange = canManage && payout === undefined
  // With a winner this is a redraw, which a fixed order (URUT) does not have. Without one it
  // appears only for a round drawn by hand, as the main button there notes a result and this is
  // the way to let the app draw. For other rounds the main button draws already.
  const offersDraw = canChange && (winner ? order !== 'URUT' : isDrawnByHand)
  // A swap needs a turn to give away and at least one slot to give it to.
  const offersSwap = canChange && winner && choices.length > 0
  return (
    <>
      {winner && (
        <FigureCard
          label={payout === undefined ? 'Giliran' : 'Sudah diserahkan kepada'}
          figure={winner.names}
          detail={slotLabel(winner.no)}
          testId="round-winner"
        />
      )}
      {winner && canManage && expenses.length > 0 && (
        <Note>Salah nama? Ketuk "Serah dana", lalu batalkan.</Note>
      )}
      {(offersDraw || offersSwap) && (
        <ButtonRow>
          {offersDraw && (
            <Button icon={<DrawIcon />} busy={draw.busy} onClick={draw} testId="round-redraw">
              {winner ? 'Kocok ulang' : 'Kocok dengan aplikasi'}
            </Button>
          )}
          {offersSwap && (
            <Button icon={<SwapIcon />} busy={choose.busy} onClick={choose} testId="round-swap">
              Tukar giliran
            </Button>
          )}
        </ButtonRow>
      )}
    </>
  )
}

/**
 * With no draws this gives false, which React renders as nothing, so no heading stands over an
 * empty group. A missing reason is filtered out before joining, which avoids a separator at the
 * end.
 */
export const DrawHistory = ({ draws }: Pick<Round, 'draws'>) =>
  draws.length > 0 && (
    <>
      <SectionHeader title="Riwayat giliran" />
      <RowGroup testId="round-draws">
        {draws.map(({ id, kind, at, reason, slot }) => (
          <ListRow
            key={id}
            title={`${slotLabel(slot.no)} · ${slot.names}`}
            detail={[kind === 'DRAW' ? 'Dikocok' : 'Dicatat', formatShortDateTime(at), reason]
              .filter(Boolean)
              .join(' · ')}
            wholeDetail
          />
        ))}
      </RowGroup>
    </>
  )
