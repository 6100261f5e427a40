/*
 * Lists the arisans of a group and leads to their details or to the form for a new one. The two
 * exported screens wrap the same `ArisanList` and differ only in the props for the frame: one has
 * a title, the other sets the header to null. The button for a new arisan shows only to those who
 * `canManage`.
 */
import AddIcon from 'icon:add'
import ArisanIcon from 'icon:casino'
import { type Answer, useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { EmptyState } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { ProgressBar } from '../../../page/rows/progress-bar'
import { RowGroup } from '../../../page/rows/row-group'
import { push } from '../../../page/stack/stack'
import { formatDateLong } from '../../../shared/dates'
import { arisanSchedules } from '../../../shared/labels/arisan'
import { labelOf } from '../../../shared/labels/label-of'
import { formatRupiah } from '../../../shared/money'
import { ArisanDetailScreen } from './arisan-detail-screen'
import { ArisanFormScreen } from './arisan-form-screen'

/** Behind the home's tile. */
export const ArisanListScreen = () => <ArisanList title="Arisan" testId="arisan-list" />

/** In a group that is an arisan. */
export const RoundsTab = () => <ArisanList header={null} />

const openArisan = (id: string) => push(() => <ArisanDetailScreen arisanId={id} />)

async function createArisan() {
  // The promise settles when the form calls `close`, with the new arisan's id as its value.
  const id = await push<string>(close => <ArisanFormScreen close={close} />)
  // Opens the new arisan only after the form has closed. Without an id, the user is simply back on
  // the list.
  if (id) openArisan(id)
}

/**
 * Takes only props of `PageFrame`, as they are spread onto it unchanged.
 */
function ArisanList(frame: { title?: string; header?: null; testId?: string }) {
  const { arisans, canManage } = useAnswer('arisan', 'list')
  return (
    <PageFrame
      {...frame}
      bottom={
        canManage && (
          <MainAction icon={<AddIcon />} onClick={createArisan} testId="arisan-add">
            Buat arisan
          </MainAction>
        )
      }
    >
      {arisans.length === 0 ? (
        <EmptyState icon={<ArisanIcon />} text="Belum ada arisan." />
      ) : (
        <RowGroup>
          {arisans.map(arisan => (
            <ArisanRow key={arisan.id} {...arisan} />
          ))}
        </RowGroup>
      )}
    </PageFrame>
  )
}

function ArisanRow({
  id,
  name,
  amount,
  every,
  rounds,
  handedOver,
  nextMeetOn,
  left,
}: Answer<'arisan', 'list'>['arisans'][number]) {
  // Used only once the rounds are all handed over. Money that is left while rounds are still open
  // isn't mentioned in the row.
  const over = left > 0 ? `Selesai, ${formatRupiah(left)} belum diserahkan` : 'Selesai'
  // With 12 of 12 rounds handed over the row says that the arisan is finished; with 5 of 12 it
  // gives the date of the next meeting.
  const next = handedOver === rounds ? over : `Berikutnya ${formatDateLong(nextMeetOn)}`
  return (
    <ListRow
      title={name}
      titleTone="strong"
      detail={`${formatRupiah(amount)} ${labelOf(arisanSchedules, every ?? '').toLowerCase()} · ${next}`}
      onClick={() => openArisan(id)}
      testId={`arisan-${id}`}
    >
      <ProgressBar
        done={handedOver}
        total={rounds}
        label={`${handedOver} dari ${rounds} putaran diserahkan`}
      />
    </ListRow>
  )
}
