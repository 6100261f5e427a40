/*
 * Draws the officer's home: a header and, below it, a single tile that opens the group's settings.
 */
import SettingsIcon from '@mui/icons-material/SettingsOutlined'
import { PageFrame } from '../../../page/frame'
import { push } from '../../../page/stack'
import { FeatureTiles } from './feature-tiles'
import { GroupSettingsHub } from './group-settings-hub'
import { HomeHeader } from './home-header'

/** What an officer sees first after signing in. */
export function DuesHomeScreen() {
  return (
    <PageFrame header={<HomeHeader />} maxWidth={900} testId="home">
      <FeatureTiles
        title="Kelompok"
        tiles={[
          {
            icon: <SettingsIcon />,
            label: 'Pengaturan',
            // The page is handed over as a function, so the settings are not created while the
            // home is merely being drawn.
            onClick: () => push(() => <GroupSettingsHub />),
            testId: 'home-settings',
            category: 'operational',
          },
        ]}
      />
    </PageFrame>
  )
}
