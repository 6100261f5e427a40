/*
 * Offers the sample as a row in a list; while it is being filled, the row is disabled and says so
 * in its title, so that a second tap starts nothing.
 */
import PlayIcon from 'icon:play_arrow'
import { useAction, useAnswer } from '../../page/door'
import { ListRow } from '../../page/rows/list-row'

export function DemoSampleCard() {
  const groupName = useAnswer('sample', 'groupName')
  const enter = useAction('sample', 'enter')
  return (
    <ListRow
      icon={<PlayIcon />}
      title={enter.busy ? 'Menyiapkan contoh…' : 'Lihat contoh dulu'}
      detail={`${groupName}: 46 rumah dengan riwayat 3 bulan, tanpa internet. Bisa dihapus satu ketuk.`}
      wholeDetail
      disabled={enter.busy}
      onClick={() => enter()}
      testId="vivov-sample-open"
    />
  )
}
