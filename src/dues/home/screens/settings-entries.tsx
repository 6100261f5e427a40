import BlocksIcon from '@mui/icons-material/AssignmentIndOutlined'
import StaffIcon from '@mui/icons-material/BadgeOutlined'
import ClassesIcon from '@mui/icons-material/CategoryOutlined'
import HistoryIcon from '@mui/icons-material/History'
import ProfileIcon from '@mui/icons-material/HomeWorkOutlined'
import BillingIcon from '@mui/icons-material/NotificationsActiveOutlined'
import PinIcon from '@mui/icons-material/PasswordOutlined'
import QrCodeIcon from '@mui/icons-material/QrCode2Outlined'
import FeesIcon from '@mui/icons-material/ReceiptLongOutlined'
import SetUpIcon from '@mui/icons-material/TuneOutlined'
import type { ComponentType, ReactElement } from 'react'
import { ActivityLogScreen } from '../../../access/screens/activity-log-screen'
import { ChangePinDialog } from '../../../access/screens/change-pin-dialog'
import { StaffListScreen } from '../../../access/screens/staff-list-screen'
import type { SessionUser } from '../../../core/service-context'
import type { Close } from '../../../page/stack/stack'
import { GroupSetupWizard } from '../../../setup/screens/group-setup-wizard'
import { PaymentSettingsScreen } from '../../../setup/screens/payment-settings-screen'
import { StoreProfileScreen } from '../../../setup/screens/store-profile-screen'
import type { Permission } from '../../../shared/labels/access'
import { CollectorBlocksScreen } from '../../cashbook/screens/collectors/collector-blocks-screen'
import { FeeListScreen } from '../../members/screens/fee-list-screen'
import { MemberClassesScreen } from '../../members/screens/member-classes-screen'
import { BillSettingsScreen } from './bill-settings-screen'

export interface SettingsEntry {
  title: string
  detail?: string
  icon: ReactElement
  testId: string
  Screen: ComponentType<{ close: Close<void> }>
  /** Who sees it; everybody without it. */
  isFor?: (user: SessionUser) => boolean
}

const holds = (permission: Permission) => (user: SessionUser) => user.permissions.has(permission)

/** The settings page's way into every feature, in its order. Each feature adds its own. */
export const settingsEntries: readonly SettingsEntry[] = [
  {
    title: 'Atur kelompok',
    detail: 'Alamat, jenis vivov, rumah per blok',
    icon: <SetUpIcon />,
    testId: 'settings-setup',
    Screen: GroupSetupWizard,
    isFor: holds('customers.manage'),
  },
  {
    title: 'Jenis vivov & tarif',
    icon: <FeesIcon />,
    testId: 'settings-fees',
    Screen: FeeListScreen,
    isFor: holds('customers.manage'),
  },
  {
    title: 'Tagihan & pengingat',
    detail: 'Salam WA, pengingat, saldo titipan, Kas saya',
    icon: <BillingIcon />,
    testId: 'settings-billing',
    Screen: BillSettingsScreen,
    isFor: holds('customers.manage'),
  },
  {
    title: 'Blok tugas penagih',
    icon: <BlocksIcon />,
    testId: 'settings-collectors',
    Screen: CollectorBlocksScreen,
    isFor: holds('customers.manage'),
  },
  {
    title: 'Golongan',
    icon: <ClassesIcon />,
    testId: 'settings-classes',
    Screen: MemberClassesScreen,
    isFor: holds('customers.manage'),
  },
  {
    title: 'Profil kelompok & kuitansi',
    icon: <ProfileIcon />,
    testId: 'settings-profile',
    Screen: StoreProfileScreen,
    isFor: holds('settings.manage'),
  },
  {
    title: 'Rekening & QRIS',
    icon: <QrCodeIcon />,
    testId: 'settings-payments',
    Screen: PaymentSettingsScreen,
    isFor: holds('settings.manage'),
  },
  {
    title: 'Akun masuk & PIN',
    detail: 'Siapa boleh masuk, dan peran masing-masing',
    icon: <StaffIcon />,
    testId: 'settings-staff',
    Screen: StaffListScreen,
    isFor: holds('users.manage'),
  },
  {
    title: 'Aktivitas',
    detail: 'Siapa mengerjakan apa, dan kapan',
    icon: <HistoryIcon />,
    testId: 'settings-activity',
    Screen: ActivityLogScreen,
    isFor: holds('audit.view'),
  },
  {
    title: 'Ganti PIN saya',
    icon: <PinIcon />,
    testId: 'settings-own-pin',
    Screen: ChangePinDialog,
  },
]
