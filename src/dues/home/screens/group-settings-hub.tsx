import Typography from '@mui/material/Typography'
import { OwnerAccountCard } from '../../../access/screens/owner-account/account-card'
import { useAction, useAnswer } from '../../../page/door'
import { RadioRows } from '../../../page/fields/choice-rows'
import { PageFrame } from '../../../page/frame/frame'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { push } from '../../../page/stack/stack'
import { groupKinds } from '../../../shared/group-kinds'
import { worshipWords } from '../../../shared/labels/group'
import { settingsEntries } from './settings-entries'

/** Everything that a group sets for itself. Who may not change a thing doesn't see its entry. */
export function GroupSettingsHub() {
  const { kind, worship, user } = useAnswer('group', 'settings')
  const changeKind = useAction('group', 'changeKind')
  const setWorshipKind = useAction('group', 'setWorshipKind')
  const mayChange = user.permissions.has('settings.manage')
  return (
    <PageFrame title="Pengaturan" testId="settings">
      <SectionHeader title="Jenis kelompok" />
      <RadioRows
        label="Jenis kelompok"
        options={groupKinds.map(({ code, label, subtitle }) => ({
          value: code,
          label,
          detail: subtitle,
          disabled: !mayChange,
        }))}
        value={kind}
        onChange={changeKind}
        testId="vivov-kind"
      />
      <Typography variant="body2" color="textSecondary">
        Jenis kelompok bisa diganti kapan saja. Data tidak berubah, hanya kata di layar dan menu yang
        menyesuaikan.
      </Typography>
      {kind === 'IBADAH' && mayChange && (
        <RadioRows
          label="Rumah ibadah"
          options={worshipWords.map(({ code, label, gift, day }) => ({
            value: code,
            label,
            detail: `${gift} · ${day}`,
          }))}
          value={worship}
          onChange={setWorshipKind}
          testId="settings-worship"
        />
      )}
      <RowGroup>
        {settingsEntries
          .filter(({ isFor }) => !isFor || isFor(user))
          .map(({ Screen, title, detail, icon, testId }) => (
            <ListRow
              key={title}
              title={title}
              detail={detail}
              icon={icon}
              testId={testId}
              onClick={() => push<void>(close => <Screen close={close} />)}
            />
          ))}
      </RowGroup>
      {user.systemRole === 'OWNER' && <OwnerAccountCard />}
    </PageFrame>
  )
}
