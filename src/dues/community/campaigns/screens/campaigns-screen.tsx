/*
 * Lists the campaigns with their kind and progress, and is the way to each one's page. An officer
 * who can manage them also gets a button that opens the editor. The editor replaces itself with
 * the new campaign's page, so going back from there returns to this list.
 */
import AddIcon from 'icon:add'
import MandatoryIcon from 'icon:flag'
import VoluntaryIcon from 'icon:volunteer_activism'
import { useAnswer } from '../../../../page/door'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { EmptyState } from '../../../../page/rows/empty-state'
import { ListRow } from '../../../../page/rows/list-row'
import { RowGroup } from '../../../../page/rows/row-group'
import { push } from '../../../../page/stack/stack'
import { campaignKindLabel, campaignStatusLabel } from '../../../../shared/labels/community'
import { openCampaign } from './campaign-detail-screen'
import { CampaignEditor } from './campaign-editor'

export function CampaignsScreen() {
  // The rows keep the order in which the answer gives them; nothing is sorted or filtered here.
  const { campaigns, canManage } = useAnswer('campaigns', 'list')
  // A row names the status only once a campaign no longer runs. For a running one that part is
  // `false` and is filtered out before joining, which leaves the kind and the progress text with a
  // single dot between them.
  return (
    <PageFrame
      title="Vivov khusus"
      testId="campaigns"
      bottom={
        canManage && (
          <MainAction icon={<AddIcon />} onClick={() => push(() => <CampaignEditor />)} testId="campaign-add">
            Vivov khusus
          </MainAction>
        )
      }
    >
      {campaigns.length === 0 ? (
        <EmptyState
          icon={<MandatoryIcon />}
          text="Belum ada vivov khusus. Buat untuk HUT RI, perbaikan pos ronda, atau santunan duka. Warga melihat uang terkumpul."
        />
      ) : (
        <RowGroup>
          {campaigns.map(({ id, code, name, mandatory, status, progress }) => (
            <ListRow
              key={id}
              icon={mandatory ? <MandatoryIcon /> : <VoluntaryIcon />}
              iconTone={status === 'AKTIF' ? 'info' : 'neutral'}
              title={name}
              detail={[
                campaignKindLabel(mandatory),
                status !== 'AKTIF' && campaignStatusLabel(status),
                progress.text,
              ]
                .filter(Boolean)
                .join(' · ')}
              wholeDetail
              onClick={() => openCampaign(id)}
              testId={`campaign-${code}`}
            />
          ))}
        </RowGroup>
      )}
    </PageFrame>
  )
}
