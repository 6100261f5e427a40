/*
 * Lists the fees with their terms and prices, and lets those who may manage them add or change
 * one. `edit` chains two steps: it waits for the editor and, when that closes with the id of a
 * saved fee, opens the dialog for applying fees. Without `canManage` the rows can't be tapped and
 * the add button is gone.
 */
import AddIcon from 'icon:add'
import MandatoryIcon from 'icon:receipt_long'
import VoluntaryIcon from 'icon:volunteer_activism'
import { type Answer, useAnswer } from '../../../page/door'
import { FloatingButton } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { EmptyState } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { push } from '../../../page/stack/stack'
import { formatRupiah } from '../../../shared/money'
import { formatPeriodLabel } from '../../../shared/periods'
import { ApplyFeesDialog } from './apply-fees-dialog'
import { FeeEditorScreen } from './fee-editor-screen'

type FeeList = Answer<'members', 'fees'>

/** What members pay again and again, with a price for each class. */
export function FeeListScreen() {
  const { fees, classes, canManage } = useAnswer('members', 'fees')
  // Called without an id for a new fee. The add button wraps it in an arrow function, so that
  // nothing from the click is taken for an id.
  const edit = async (feeId?: string) => {
    const savedFeeId = await push<string>(close => <FeeEditorScreen feeId={feeId} close={close} />)
    // Leaving the editor without saving gives no id, and the chain ends there.
    if (savedFeeId) push<void>(close => <ApplyFeesDialog savedFeeId={savedFeeId} close={close} />)
  }
  return (
    <PageFrame
      title="Jenis vivov"
      testId="fee-list"
      floating={
        canManage && (
          <FloatingButton icon={<AddIcon />} label="Jenis vivov" onClick={() => edit()} testId="fee-add" />
        )
      }
    >
      {fees.length === 0 ? (
        <EmptyState
          icon={<MandatoryIcon />}
          text="Belum ada jenis vivov. Tambah vivov keamanan, sampah, atau kas, lalu isi tarif tiap golongan."
          testId="fees-empty"
        />
      ) : (
        <RowGroup>
          {fees.map(fee => (
            <ListRow
              key={fee.id}
              icon={fee.mandatory ? <MandatoryIcon /> : <VoluntaryIcon />}
              title={fee.label}
              titleTone={fee.active ? undefined : 'muted'}
              detail={feeDetail(fee, classes)}
              wholeDetail
              onClick={canManage ? () => edit(fee.id) : undefined}
              testId={`fee-${fee.code}`}
            />
          ))}
        </RowGroup>
      )}
    </PageFrame>
  )
}

/** How it is billed, and below it what each class pays. */
function feeDetail(fee: FeeList['fees'][number], classes: FeeList['classes']): string {
  const { cycleLabel, nextTurn, startsIn, isPutOff, mandatory, active, prices } = fee
  // A change that waits reads differently by direction: a fee now in use and mandatory isn't in
  // the bills yet, while one switched off or made voluntary still is.
  const putOff = active && mandatory ? 'belum masuk tagihan' : 'masih masuk tagihan'
  // The next turn is left out when it equals the starting month, so one month isn't named twice.
  // `isPutOff` takes precedence over the starting month.
  const terms = [
    cycleLabel,
    nextTurn && nextTurn !== startsIn && `berikutnya ${formatPeriodLabel(nextTurn)}`,
    mandatory ? 'Wajib' : 'Sukarela',
    !active && 'Tidak dipakai',
    isPutOff ? putOff : startsIn && `mulai ${formatPeriodLabel(startsIn)}`,
  ]
  // `filter(Boolean)` removes the terms that don't apply, so no empty separators appear. Below the
  // terms comes one line per class, with a price of 0 where none is stored.
  return [
    terms.filter(Boolean).join(' · '),
    ...classes.map(({ id, name }) => `${name} ${formatRupiah(prices[id] ?? 0)}`),
  ].join('\n')
}
