/*
 * Three rows and a demo card lead to ways of starting other than creating a new shop. Each row
 * pushes its screen on the page stack, and the arisan row reuses the create wizard with its kind
 * already set. The restore and handover screens are loaded on demand, so their code isn't fetched
 * until one of them is first rendered.
 */
import CasinoIcon from 'icon:casino'
import HandoverIcon from 'icon:how_to_reg'
import RestoreIcon from 'icon:settings_backup_restore'
import { lazy } from 'react'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'
import { push } from '../../page/stack/stack'
import { DemoSampleCard } from '../../sample/screens/demo-sample-card'
import { CreateStoreWizard } from './create-store-wizard'

/**
 * lazy expects a module with a default export. The screen is exported by name, so the name is
 * mapped to default here.
 */
const FirstRestoreScreen = lazy(async () => ({
  default: (await import('../../maintenance/backup/screens/first-restore-screen')).FirstRestoreScreen,
}))

/**
 * Kept at module level like the one above: a lazy component made during a render would be a new
 * type each time and lose its state.
 */
const HandoverReceiveScreen = lazy(async () => ({
  default: (await import('../../dues/closings/officers/screens/handover-receive-screen'))
    .HandoverReceiveScreen,
}))

/** What the welcome screen offers besides a new group. */
export const OtherBeginnings = () => (
  <RowGroup>
    <ListRow
      icon={<CasinoIcon />}
      title="Saya hanya mau arisan"
      detail="Nama arisan, setoran, jadwal, giliran, dan peserta dari WA. Sekitar 3 menit."
      wholeDetail
      onClick={() => push(() => <CreateStoreWizard initialKind="ARISAN" />)}
      testId="welcome-arisan"
    />
    <DemoSampleCard />
    <ListRow
      icon={<RestoreIcon />}
      title="Pulihkan dari file"
      detail={[
        'Ganti HP? Lanjutkan dari file backup.',
        'Catatan HP ini tidak tampak? Buka dulu dari browser atau ikon yang biasa dipakai.',
      ].join('\n')}
      wholeDetail
      onClick={() => push(() => <FirstRestoreScreen />)}
      testId="welcome-restore"
    />
    <ListRow
      icon={<HandoverIcon />}
      title="Terima serah terima pengurus"
      onClick={() => push(() => <HandoverReceiveScreen />)}
      testId="vivov-handover-receive"
    />
  </RowGroup>
)
