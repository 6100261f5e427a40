/*
 * Lists the features of a group as tiles below the cards on the home. The entries are a fixed
 * table, and `offeredEntries` sifts it against the props of the home: an entry may carry an
 * `isFor` that decides from rights, kind of group or figures. What remains goes to `FeatureTiles`
 * in the table's order, behind a members tile that is built separately. The tiles use `testId` as
 * their key, so it must be unique in the table even where two labels are alike.
 */
import ReportsIcon from 'icon:bar_chart'
import AnnounceIcon from 'icon:campaign'
import ArisanIcon from 'icon:casino'
import ClassesIcon from 'icon:category'
import CampaignIcon from 'icon:flag'
import MembersIcon from 'icon:groups'
import LinkIcon from 'icon:link'
import MosqueIcon from 'icon:mosque'
import UnpaidIcon from 'icon:notifications_active'
import ShiftIcon from 'icon:point_of_sale'
import SalesIcon from 'icon:receipt'
import BillsIcon from 'icon:receipt_long'
import ProofsIcon from 'icon:receipt_long'
import FeesIcon from 'icon:receipt_long'
import SettingsIcon from 'icon:settings'
import ReliefIcon from 'icon:volunteer_activism'
import { ShiftCashScreen } from '../../../cash/screens/shift-cash-screen'
import { type MenuEntry, offeredEntries } from '../../../page/stack/menu-entries'
import { SalesHistoryScreen } from '../../../sales/screens/sales-history-screen'
import { groupKindEntry } from '../../../shared/group-kinds'
import { ArisanListScreen } from '../../arisan/screens/arisan-list'
import { BillsOfMonthScreen } from '../../bills/screens/bills-of-month-screen'
import { UnpaidRemindersScreen } from '../../bills/screens/unpaid-reminders-screen'
import { BoxCountsScreen } from '../../cashbook/boxes/screens/box-counts-screen'
import { DepositScreen } from '../../cashbook/collectors/screens/deposit-tab'
import { CashReportScreen } from '../../closings/screens/cash-report-screen'
import { AnnouncementsScreen } from '../../community/announcements/screens/announcements-screen'
import { CampaignsScreen } from '../../community/campaigns/screens/campaigns-screen'
import { LinkRequestsScreen } from '../../community/links/screens/link-requests-screen'
import { LinkSettingsScreen } from '../../community/links/screens/link-settings-screen'
import { ReliefsScreen } from '../../community/reliefs/screens/reliefs-screen'
import { FeeListScreen } from '../../members/screens/fee-list-screen'
import { MemberClassesScreen } from '../../members/screens/member-classes-screen'
import { type FeatureTile, FeatureTiles } from './feature-tiles'
import { GroupSettingsHub } from './group-settings-hub'
import type { HomeCardProps } from './home-cards'

/**
 * A menu entry whose `isFor` is asked with the home's props, plus the category that gives the tile
 * its colour.
 */
type TileEntry = MenuEntry<HomeCardProps> & Pick<FeatureTile, 'category'>

/** The ways from the home into every feature, in their order. Each feature adds its own. */
const entries: readonly TileEntry[] = [
  {
    label: 'Jenis vivov',
    icon: <FeesIcon />,
    testId: 'home-fees',
    category: 'operational',
    Screen: FeeListScreen,
  },
  {
    label: 'Vivov khusus',
    icon: <CampaignIcon />,
    testId: 'home-campaigns-open',
    category: 'operational',
    Screen: CampaignsScreen,
  },
  {
    label: 'Pengumuman & darurat',
    icon: <AnnounceIcon />,
    testId: 'home-announce',
    category: 'operational',
    Screen: AnnouncementsScreen,
  },
  {
    label: 'Arisan',
    icon: <ArisanIcon />,
    testId: 'home-arisan',
    category: 'operational',
    Screen: ArisanListScreen,
    // A group of kind `ARISAN` has a tab of rounds on its home, so it needs no tile for them.
    isFor: ({ home }) => home.kind !== 'ARISAN',
  },
  {
    label: 'Kotak amal',
    icon: <MosqueIcon />,
    testId: 'home-box-list',
    category: 'operational',
    Screen: BoxCountsScreen,
    // The same kind that gets the count button among the cards; here the right to count isn't
    // asked.
    isFor: ({ home }) => home.kind === 'IBADAH',
  },
  {
    label: 'Tagihan',
    icon: <BillsIcon />,
    testId: 'home-bills-open',
    category: 'money',
    // The wrapper passes no month and no header, so neither is preset for the page. As for who
    // gets the tile: `LINGKUNGAN` and `KOMUNITAS` have a bills tab for whoever may see bills, so
    // `openTab` returns a function and the tile goes. `ARISAN` and `IBADAH` have no such tab, so
    // there it appears if the group is billed.
    Screen: () => <BillsOfMonthScreen />,
    // Where no tab shows them, and most such groups have none.
    isFor: ({ home, figures, openTab }) => home.canSeeBills && figures.isBilled && !openTab('bills'),
  },
  {
    label: 'Belum bayar & pengingat',
    icon: <UnpaidIcon />,
    testId: 'home-unpaid-open',
    category: 'money',
    Screen: UnpaidRemindersScreen,
    // Asks only whether there are figures on bills. The card for unpaid bills also goes away when
    // its counts are 0; this tile stays.
    isFor: ({ figures }) => figures.bills !== undefined,
  },
  {
    label: 'Golongan',
    icon: <ClassesIcon />,
    testId: 'home-classes',
    category: 'operational',
    Screen: MemberClassesScreen,
  },
  {
    label: 'Keringanan',
    icon: <ReliefIcon />,
    testId: 'home-reliefs',
    category: 'operational',
    Screen: ReliefsScreen,
  },
  {
    label: 'Transaksi',
    icon: <SalesIcon />,
    testId: 'home-sales',
    category: 'money',
    Screen: SalesHistoryScreen,
    isFor: ({ home }) => home.canSeeSales,
  },
  {
    label: 'Laporan & tutup buku',
    icon: <ReportsIcon />,
    testId: 'home-reports',
    category: 'money',
    Screen: CashReportScreen,
    // Without `money` the cash card is missing as well, so the two come and go together.
    isFor: ({ figures }) => figures.money !== undefined,
  },
  {
    label: 'Kas saya',
    icon: <ShiftIcon />,
    testId: 'home-shift',
    category: 'money',
    Screen: ShiftCashScreen,
    isFor: ({ home }) => home.canKeepShift,
  },
  {
    label: 'Kas saya',
    icon: <ShiftIcon />,
    testId: 'home-deposit',
    category: 'money',
    Screen: DepositScreen,
    // Bears the same label as the entry before it but opens another page. The two conditions don't
    // depend on each other, so nothing here keeps both tiles from showing at once.
    isFor: ({ figures }) => figures.carriesOldCash,
  },
  {
    label: 'Cek bukti transfer',
    icon: <ProofsIcon />,
    testId: 'home-proofs-open',
    category: 'money',
    Screen: LinkRequestsScreen,
    // Stays when no proof is waiting, unlike the card above the menu, so the page can still be
    // reached then.
    isFor: ({ home }) => home.canTakeDues,
  },
  {
    label: 'Tautan warga & laporan kas',
    icon: <LinkIcon />,
    testId: 'home-link-settings',
    category: 'operational',
    Screen: LinkSettingsScreen,
    // `leadsBack` also switches off the full set-up on the arisan set-up card; such a group gets
    // no link settings here, whatever the officer's rights.
    isFor: ({ home, figures }) => home.canChangeSettings && !figures.arisanGroup.leadsBack,
  },
  {
    label: 'Pengaturan',
    icon: <SettingsIcon />,
    testId: 'home-settings',
    category: 'operational',
    Screen: GroupSettingsHub,
  },
]

export function HomeMenu(props: HomeCardProps) {
  // This call opens nothing yet: it returns the function that switches the tab, or undefined if
  // there is no such tab. That is why the members tile is built here and not in the table, whose
  // entries name a page of their own.
  const openMembers = props.openTab('members')
  const members: FeatureTile[] = openMembers
    ? [
        {
          label: groupKindEntry(props.home.kind).words.members,
          icon: <MembersIcon />,
          testId: 'home-open-members',
          category: 'operational',
          onClick: openMembers,
        },
      ]
    : []
  return <FeatureTiles title="Kelompok" tiles={[...members, ...offeredEntries(entries, props)]} />
}
