/*
 * Shows one arisan from a single `detail` answer: its terms, its rounds, its participants and,
 * when money is left, a notice about it. The answer flows down into the rows and into `Terms`, and
 * nothing is changed from here. Both the round rows and the button at the bottom lead to
 * `RoundScreen`, where the work on a round is done. Whether a round has a `payout` decides the
 * next round, the colour of its icon, its wording and whether an amount is shown.
 */
import { type Answer, useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowBlock, RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { StatusChip } from '../../../page/rows/status-chip'
import { LabelValueRow } from '../../../page/rows/value-rows'
import { push } from '../../../page/stack/stack'
import { formatDateLong } from '../../../shared/dates'
import { arisanLateRules, arisanOrders, arisanSchedules, arisanTexts } from '../../../shared/labels/arisan'
import { labelOf } from '../../../shared/labels/label-of'
import { formatRupiah } from '../../../shared/money'
import { RoundScreen } from './round-screen'

type Detail = Answer<'arisan', 'detail'>

/**
 * Passes on only the id: `RoundScreen` asks for its own answer, so it doesn't depend on what this
 * page has loaded.
 */
const openRound = (id: string) => push(() => <RoundScreen roundId={id} />)

export function ArisanDetailScreen({ arisanId }: { arisanId: string }) {
  const arisan = useAnswer('arisan', 'detail', arisanId)
  // The first round without a payout, in the order of the answer. The test is for `undefined`, not
  // for a falsy value, so a payout of 0 still counts as handed over: with payouts 900,000, 0 and
  // none, the third round is next. When each round has one, `next` is undefined and the page has
  // no button.
  const next = arisan.rounds.find(({ payout }) => payout === undefined)
  return (
    <PageFrame
      title={arisan.name}
      testId="arisan-detail"
      bottom={
        next && (
          <MainAction onClick={() => openRound(next.id)} testId="arisan-next-round">
            Buka putaran {next.no}
          </MainAction>
        )
      }
    >
      {arisan.left > 0 && (
        <NoticeCard
          tone="warning"
          title={`Masih ada ${formatRupiah(arisan.left)} di dana arisan`}
          testId="arisan-left"
        >
          Arisan sudah selesai, tetapi uang ini belum diserahkan. Putaran yang setorannya menyusul bertanda di
          bawah: buka, lalu serahkan kepada pemenangnya.
        </NoticeCard>
      )}
      <Terms {...arisan} />
      <SectionHeader title="Putaran" />
      <RowGroup>
        {arisan.rounds.map(({ id, no, meetOn, winner, payout, late }) => (
          <ListRow
            key={id}
            icon={String(no)}
            iconTone={payout === undefined ? 'neutral' : 'success'}
            title={formatDateLong(meetOn)}
            detail={
              winner
                ? `${payout === undefined ? 'Giliran' : 'Diserahkan ke'} ${winner.names}`
                : 'Belum dikocok'
            }
            amount={payout === undefined ? undefined : formatRupiah(payout)}
            onClick={() => openRound(id)}
            testId={`arisan-round-${no}`}
          >
            {late && <StatusChip label={`${formatRupiah(late)} menyusul`} tone="warning" />}
          </ListRow>
        ))}
      </RowGroup>
      <SectionHeader title="Peserta" />
      <RowGroup>
        {arisan.slots.map(({ id, no, names, round }) => (
          <ListRow
            key={id}
            icon={String(no)}
            title={names}
            detail={round ? `Giliran putaran ${round}` : 'Belum mendapat giliran'}
          />
        ))}
      </RowGroup>
      <Note>{arisanTexts.disclaimer}</Note>
    </PageFrame>
  )
}

/**
 * The pot is the deposit times the number of slots: 100,000 with 12 slots shows 1,200,000. The cut
 * isn't taken off that figure; it gets its own row, and only when it is above 0.
 */
const Terms = ({ amount, cut, every, order, lateRule, slots }: Detail) => (
  <RowGroup>
    <RowBlock>
      <LabelValueRow label="Dana satu putaran" value={formatRupiah(amount * slots.length)} emphasis />
      <LabelValueRow
        label={`Setoran ${labelOf(arisanSchedules, every ?? '').toLowerCase()}`}
        value={formatRupiah(amount)}
      />
      {cut > 0 && <LabelValueRow label="Potongan konsumsi" value={formatRupiah(cut)} />}
      <LabelValueRow label="Giliran" value={labelOf(arisanOrders, order)} />
      <LabelValueRow label="Pemenang belum bayar" value={labelOf(arisanLateRules, lateRule)} />
    </RowBlock>
  </RowGroup>
)
