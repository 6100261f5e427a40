/*
 * Draws the list of donation box counts and the buttons that act on them. One answer, `list` of
 * `boxes`, feeds the whole page: the rows, the right to count, and the week that the copy and
 * closing buttons depend on. That right opens both the main action for a new count and the
 * correction button on the rows, so the two appear and vanish together.
 */
import AddIcon from 'icon:add'
import CopyIcon from 'icon:content_copy'
import EditIcon from 'icon:edit'
import CorrectionIcon from 'icon:edit_note'
import CloseIcon from 'icon:lock_clock'
import MosqueIcon from 'icon:mosque'
import { Button, IconButton } from '../../../../page/buttons/button'
import { copyText } from '../../../../page/clipboard'
import { ask, useAnswer } from '../../../../page/door'
import { useTask } from '../../../../page/feedback'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Stack } from '../../../../page/layout/stacks'
import { Note } from '../../../../page/layout/text'
import { ListRow } from '../../../../page/rows/list-row'
import { LongList } from '../../../../page/rows/long-list'
import { push } from '../../../../page/stack/stack'
import { formatDateLong } from '../../../../shared/dates'
import { boxLabel, m5Texts } from '../../../../shared/labels/cashbook'
import { formatRupiah } from '../../../../shared/money'
import { periodLabel } from '../../../../shared/periods'
import { openClosing } from '../../../closings/screens/closing-screen'
import type { ListedBoxCount } from '../answers/box-list'
import { BoxCorrectionDialog } from './box-correction-dialog'
import { openBoxCountForm } from './box-count-form'

/** What the donation boxes held, week after week. */
export function BoxCountsScreen() {
  // Without counts no `LongList` is drawn: the page then holds the note, and the week's buttons if
  // `lastWeek` is set.
  const { counts, canCount, lastWeek } = useAnswer('boxes', 'list')
  return (
    <PageFrame
      title="Kotak amal"
      bottom={
        canCount && (
          <MainAction icon={<AddIcon />} onClick={openBoxCountForm} testId="box-new">
            Hitung kotak amal
          </MainAction>
        )
      }
    >
      <Note>{m5Texts.boxTwoPeople}</Note>
      {lastWeek && <LastWeek week={lastWeek} />}
      {counts.length > 0 && (
        <LongList
          items={counts}
          keyOf={({ id }) => id}
          row={count => <CountRow count={count} canCorrect={canCount} />}
        />
      )}
    </PageFrame>
  )
}

function LastWeek({ week }: { week: string }) {
  // The text is asked for at the click, not when the page is drawn. The task is both the click
  // handler and the source of `busy`.
  const copyWeeklyReport = useTask(async () =>
    copyText(await ask('boxes', 'weeklyText'), 'Tersalin. Bacakan sebelum ibadah atau tempel di grup WA.'),
  )
  return (
    <Stack gap="small">
      <Button
        icon={<CopyIcon />}
        busy={copyWeeklyReport.busy}
        onClick={copyWeeklyReport}
        testId="box-weekly-copy"
      >
        Salin laporan pekan
      </Button>
      <Button icon={<CloseIcon />} onClick={() => openClosing(week)} testId="box-week-close">
        Tutup {periodLabel(week).replace('Pekan', 'pekan')}
      </Button>
    </Stack>
  )
}

function CountRow({ count, canCorrect }: { count: ListedBoxCount; canCorrect: boolean }) {
  // The empty default keeps a missing reason from showing as "undefined" in the detail of a
  // correction.
  const { id, box, countedOn, counterName, witnessName, correctionOf, reason = '' } = count
  const amount = formatRupiah(count.amountIdr)
  const row = {
    title: `${boxLabel(box)} · ${formatDateLong(countedOn)}`,
    wholeDetail: true,
    testId: `box-${id}`,
  }
  // A correction returns early with its amount and reason in place of counter and witness. It gets
  // no button even when `canCorrect` is true, so this list offers no correction of a correction.
  if (correctionOf)
    return (
      <ListRow
        {...row}
        icon={<CorrectionIcon />}
        iconTone="warning"
        detail={`Koreksi ${amount}: ${reason}`}
      />
    )
  // The dialog gets the whole listed count, and closing it hands back no value.
  const correct = () => push<void>(close => <BoxCorrectionDialog count={count} close={close} />)
  return (
    <ListRow
      {...row}
      icon={<MosqueIcon />}
      detail={`${amount} · dihitung ${counterName}, saksi ${witnessName}`}
      action={
        canCorrect && (
          <IconButton icon={<EditIcon />} label="Koreksi" onClick={correct} testId={`box-fix-${id}`} />
        )
      }
    />
  )
}
