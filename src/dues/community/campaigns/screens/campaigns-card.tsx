import FlagIcon from 'icon:flag'
import { useAnswer } from '../../../../page/door'
import { ListRow } from '../../../../page/rows/list-row'
import { RowGroup } from '../../../../page/rows/row-group'
import { push } from '../../../../page/stack/stack'
import { CampaignProgressLine, openCampaign } from './campaign-detail-screen'
import { CampaignsScreen } from './campaigns-screen'

/** The running campaigns. Above the bills it also stands without any, as the way to the first. */
export function CampaignsCard({ onHome }: { onHome?: boolean }) {
  const { count, newest } = useAnswer('campaigns', 'card')
  if (onHome && count === 0) return null
  return (
    <RowGroup testId={onHome ? 'home-campaigns' : 'bills-campaigns'}>
      <ListRow
        icon={<FlagIcon />}
        title="Vivov khusus"
        titleTone="strong"
        detail={count > 0 ? `${count} berjalan` : 'HUT RI, perbaikan pos ronda, santunan duka'}
        onClick={() => push(() => <CampaignsScreen />)}
        testId="campaigns-open"
      />
      {newest.map(({ id, code, name, progress }) => (
        <ListRow key={id} title={name} onClick={() => openCampaign(id)} testId={`campaign-card-${code}`}>
          <CampaignProgressLine progress={progress} />
        </ListRow>
      ))}
    </RowGroup>
  )
}
