/*
 * Defines the tabs that follow the dashboard, in order, for each kind of group. The `key` of a tab
 * is what cards and menu pass to `openTab`, so renaming one here leaves their taps without a
 * target; `home` is taken by the dashboard. `billsTab` is recognised by identity, not by its key:
 * a spread copy in the lists would slip past the check on who may see bills.
 */
import CashIcon from 'icon:account_balance_wallet'
import ReportsIcon from 'icon:bar_chart'
import RoundsIcon from 'icon:casino'
import MembersIcon from 'icon:groups'
import BillsIcon from 'icon:receipt_long'
import DonorsIcon from 'icon:volunteer_activism'
import type { PageTab } from '../../../page/frame/tabbed-page'
import { type GroupKind, groupKindEntry } from '../../../shared/group-kinds'
import { RoundsTab } from '../../arisan/screens/arisan-list'
import { BillsOfMonthScreen } from '../../bills/screens/bills-of-month-screen'
import { CashTab } from '../../cashbook/screens/cash-tab'
import { CashReportTab } from '../../closings/screens/cash-report-screen'
import { MembersTab } from '../../members/screens/members-tab'

/**
 * A function because the label depends on the kind, while the key stays the same for all.
 */
const membersTab = (kind: GroupKind): PageTab => ({
  key: 'members',
  label: groupKindEntry(kind).words.payer,
  icon: <MembersIcon />,
  page: <MembersTab />,
})
/** For whoever may see bills. */
export const billsTab: PageTab = {
  key: 'bills',
  label: 'Tagihan',
  icon: <BillsIcon />,
  page: <BillsOfMonthScreen header={null} />,
}
const rounds: PageTab = { key: 'rounds', label: 'Putaran', icon: <RoundsIcon />, page: <RoundsTab /> }
/**
 * One object shared by all four kinds; the cash card opens it by this key.
 */
const cash: PageTab = { key: 'cash', label: 'Kas', icon: <CashIcon />, page: <CashTab /> }
const reports: PageTab = { key: 'reports', label: 'Laporan', icon: <ReportsIcon />, page: <CashReportTab /> }

/** The home's tabs after the first, for each kind of group. */
export const homeTabs: Readonly<Record<GroupKind, readonly PageTab[]>> = {
  LINGKUNGAN: [membersTab('LINGKUNGAN'), billsTab, cash],
  KOMUNITAS: [membersTab('KOMUNITAS'), billsTab, cash],
  ARISAN: [rounds, membersTab('ARISAN'), cash],
  IBADAH: [cash, { ...membersTab('IBADAH'), icon: <DonorsIcon /> }, reports],
}
