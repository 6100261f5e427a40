import BlocksIcon from 'icon:assignment_ind'
import BackupIcon from 'icon:backup'
import StaffIcon from 'icon:badge'
import ClassesIcon from 'icon:category'
import OfficersIcon from 'icon:groups'
import ProfileIcon from 'icon:home_work'
import LinkIcon from 'icon:link'
import BillingIcon from 'icon:notifications_active'
import PrinterIcon from 'icon:print'
import QrCodeIcon from 'icon:qr_code_2'
import FeesIcon from 'icon:receipt_long'
import HelpIcon from 'icon:support_agent'
import SyncIcon from 'icon:sync'
import UpdateIcon from 'icon:system_update_alt'
import SetUpIcon from 'icon:tune'
import UploadIcon from 'icon:upload'
import { StaffListScreen } from '../../../access/screens/staff-list-screen'
import { PaymentSettingsScreen } from '../../../group/screens/payment-settings-screen'
import { StoreProfileScreen } from '../../../group/screens/store-profile-screen'
import { BackupScreen } from '../../../maintenance/backup/screens/backup-screen'
import { UpdateScreen } from '../../../maintenance/update/screens/update-screen'
import type { Answer } from '../../../page/door'
import type { MenuEntry } from '../../../page/stack/menu-entries'
import { PrinterSettingsScreen } from '../../../printing/screens/printer-settings-screen'
import { GroupSetupWizard } from '../../../setup/screens/group-setup-wizard'
import { HelpScreen } from '../../../support/screens/help-screen'
import { SyncScreen } from '../../../sync/screens/sync-screen'
import { CollectorBlocksScreen } from '../../cashbook/collectors/screens/collector-blocks-screen'
import { OfficersScreen } from '../../closings/officers/screens/officers-screen'
import { LinkSettingsScreen } from '../../community/links/screens/link-settings-screen'
import { FeeListScreen } from '../../members/screens/fee-list-screen'
import { MemberClassesScreen } from '../../members/screens/member-classes-screen'
import { MemberImportScreen } from '../../members/screens/member-import-screen'
import { BillSettingsScreen } from './bill-settings-screen'

type Entries = readonly MenuEntry<Answer<'home', 'settings'>>[]

/** The settings page's way into every feature, in its order. These stand above the page's own switches. */
export const upperSettingsEntries: Entries = [
  {
    label: 'Atur kelompok',
    detail: 'Alamat, jenis vivov, rumah per blok',
    icon: <SetUpIcon />,
    testId: 'settings-setup',
    Screen: GroupSetupWizard,
    isFor: ({ canManage, isMainGroup }) => canManage && isMainGroup,
  },
  {
    label: 'Jenis vivov & tarif',
    icon: <FeesIcon />,
    testId: 'settings-fees',
    Screen: FeeListScreen,
    isFor: ({ canManage }) => canManage,
  },
  {
    label: 'Tagihan & pengingat',
    detail: 'Salam WA, pengingat, saldo titipan, Kas saya',
    icon: <BillingIcon />,
    testId: 'settings-billing',
    Screen: BillSettingsScreen,
    isFor: ({ canManage }) => canManage,
  },
  {
    label: 'Blok tugas penagih',
    icon: <BlocksIcon />,
    testId: 'settings-collectors',
    Screen: CollectorBlocksScreen,
    isFor: ({ canManage }) => canManage,
  },
  {
    label: 'Golongan',
    icon: <ClassesIcon />,
    testId: 'settings-classes',
    Screen: MemberClassesScreen,
    isFor: ({ canManage }) => canManage,
  },
]

/** And these below them. Each feature adds its own. */
export const settingsEntries: Entries = [
  {
    label: 'Impor warga dari Excel',
    icon: <UploadIcon />,
    testId: 'settings-import',
    Screen: MemberImportScreen,
    isFor: ({ canManage }) => canManage,
  },
  {
    label: 'Profil kelompok & kuitansi',
    icon: <ProfileIcon />,
    testId: 'settings-profile',
    Screen: StoreProfileScreen,
    isFor: ({ canChangeSettings }) => canChangeSettings,
  },
  {
    label: 'Rekening & QRIS',
    icon: <QrCodeIcon />,
    testId: 'settings-payments',
    Screen: PaymentSettingsScreen,
    isFor: ({ canChangeSettings }) => canChangeSettings,
  },
  {
    label: 'Tautan warga & laporan kas',
    detail: ({ hasServer }) => (hasServer ? 'Alamat /kas, poster QR, nomor bendahara' : undefined),
    icon: <LinkIcon />,
    testId: 'settings-link',
    Screen: LinkSettingsScreen,
    isFor: ({ canChangeSettings, isMainGroup }) => canChangeSettings && isMainGroup,
  },
  {
    label: 'Pengurus',
    detail: 'Jabatan, riwayat, serah terima',
    icon: <OfficersIcon />,
    testId: 'settings-officers',
    Screen: OfficersScreen,
  },
  {
    label: 'Akun masuk & PIN',
    detail: 'Siapa boleh masuk, dan peran masing-masing',
    icon: <StaffIcon />,
    testId: 'settings-staff',
    Screen: StaffListScreen,
    isFor: ({ canManageStaff }) => canManageStaff,
  },
  { label: 'Sinkronisasi', icon: <SyncIcon />, testId: 'settings-sync', Screen: SyncScreen },
  { label: 'Cadangan', icon: <BackupIcon />, testId: 'settings-backup', Screen: BackupScreen },
  { label: 'Printer', icon: <PrinterIcon />, testId: 'settings-printer', Screen: PrinterSettingsScreen },
  {
    label: 'Bantuan',
    detail: ({ hasServer }) => (hasServer ? 'Lapor kendala · Laporan saya' : undefined),
    icon: <HelpIcon />,
    testId: 'settings-support',
    Screen: HelpScreen,
  },
  {
    label: 'Pembaruan aplikasi',
    icon: <UpdateIcon />,
    testId: 'settings-update',
    Screen: () => <UpdateScreen />,
  },
]
