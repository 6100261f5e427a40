/*
 * Lists the pages that can be opened from the settings, as data: a title, an icon and a screen
 * component for each. Whoever shows the list runs isFor on the signed-in user to leave out what is
 * not for them, and renders Screen with a close callback.
 */
import ProfileIcon from '@mui/icons-material/HomeWorkOutlined'
import QrCodeIcon from '@mui/icons-material/QrCode2Outlined'
import type { ComponentType, ReactElement } from 'react'
import type { SessionUser } from '../../../core/service-context'
import type { Close } from '../../../page/stack'
import { PaymentSettingsScreen } from '../../../setup/screens/payment-settings-screen'
import { StoreProfileScreen } from '../../../setup/screens/store-profile-screen'
import type { Permission } from '../../../shared/labels/access'

export interface SettingsEntry {
  title: string
  detail?: string
  icon: ReactElement
  testId: string
  Screen: ComponentType<{ close: Close<void> }>
  /** Who sees it; everybody without it. */
  isFor?: (user: SessionUser) => boolean
}

/**
 * Builds the isFor test for one permission. The user comes in only when the test runs, so the list
 * can be made once, before anybody has signed in.
 */
const holds = (permission: Permission) => (user: SessionUser) => user.permissions.has(permission)

/** The settings page's way into every feature, in its order. Each feature adds its own. */
export const settingsEntries: readonly SettingsEntry[] = [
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
]
