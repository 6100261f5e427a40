/*
 * Lays down which tabs follow the home for each kind of group, and in which order. The tabs for
 * bills and cash are the same objects wherever they appear, while the members' tab is made anew
 * with the word that each kind uses for its people.
 */
import CashIcon from '@mui/icons-material/AccountBalanceWalletOutlined'
import MembersIcon from '@mui/icons-material/GroupsOutlined'
import BillsIcon from '@mui/icons-material/ReceiptLongOutlined'
import DonorsIcon from '@mui/icons-material/VolunteerActivismOutlined'
import { BillsOfMonthScreen } from '../../../billing/screens/bills-of-month-screen'
import type { PageTab } from '../../../page/tabbed-page'
import type { GroupKind } from '../../../shared/group-kinds'
import { CashTab } from '../../cashbook/screens/cash-tab'
import { MembersTab } from '../../members/screens/members-tab'

/**
 * The key stays the same whatever the label. The donors' tab replaces only the icon and still
 * opens the members' page.
 */
const membersTab = (label: string): PageTab => ({
  key: 'members',
  label,
  icon: <MembersIcon />,
  page: <MembersTab />,
})
const bills: PageTab = {
  key: 'bills',
  label: 'Tagihan',
  icon: <BillsIcon />,
  page: <BillsOfMonthScreen />,
}
const cash: PageTab = { key: 'cash', label: 'Kas', icon: <CashIcon />, page: <CashTab /> }

/** The home's tabs after the first, for each kind of group. */
export const homeTabs: Readonly<Record<GroupKind, readonly PageTab[]>> = {
  LINGKUNGAN: [membersTab('Warga'), bills, cash],
  KOMUNITAS: [membersTab('Anggota'), bills, cash],
  ARISAN: [membersTab('Anggota'), cash],
  IBADAH: [cash, { ...membersTab('Donatur'), icon: <DonorsIcon /> }],
}
