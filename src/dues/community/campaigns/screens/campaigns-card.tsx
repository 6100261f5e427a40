import FlagIcon from 'icon:flag'
import { ListRow } from '../../../../page/rows/list-row'
import { RowGroup } from '../../../../page/rows/row-group'
import { push } from '../../../../page/stack/stack'
import type { loadCampaignsCard } from '../answers/campaign-pages'
import { CampaignProgressLine, openCampaign } from './campaign-detail-screen'
import { CampaignsScreen } from './campaigns-screen'

const SMALL_PHONE_HEIGHT = 640
const ROW_HEIGHT = 110

/** The month's bills must begin on the first screenful: a small phone has room above them for the heading alone. */
const rowsAboveTheBills = () => Math.max(0, Math.floor((innerHeight - SMALL_PHONE_HEIGHT) / ROW_HEIGHT))

type CampaignsCardProps = ReturnType<typeof loadCampaignsCard> & { onHome?: boolean }

/** The running campaigns. Above the bills it also stands without any, as the way to the first. */
export function CampaignsCard({ count, newest, onHome }: CampaignsCardProps) {
  if (onHome && count === 0) return null
  const shown = onHome ? newest : newest.slice(0, rowsAboveTheBills())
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
      {shown.map(({ id, code, name, progress }) => (
        <ListRow key={id} title={name} onClick={() => openCampaign(id)} testId={`campaign-card-${code}`}>
          <CampaignProgressLine progress={progress} />
        </ListRow>
      ))}
    </RowGroup>
  )
}
