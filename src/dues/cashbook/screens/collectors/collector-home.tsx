/*
 * Switches a collector between two tabs that share one header and one bottom bar. The bar is built
 * here and handed to whichever tab is open, while the chosen tab and the search text are held
 * above both.
 */
import WalkIcon from '@mui/icons-material/DirectionsWalk'
import OutboxIcon from '@mui/icons-material/OutboxOutlined'
import BottomNavigation from '@mui/material/BottomNavigation'
import BottomNavigationAction from '@mui/material/BottomNavigationAction'
import { startTransition, useState } from 'react'
import { roleTabs } from '../../../../shared/labels/group'
import { HomeHeader } from '../../../group/screens/home-header'
import { CollectTab } from './collect-tab'
import { DepositTab } from './deposit-tab'

/** The home of a collector: ask for money at the doors, then give it to the treasurer. */
export function CollectorHome() {
  // Set inside a transition, so React can keep the open tab on screen if the next one suspends
  // while loading.
  const [tab, setTab] = useState<'collect' | 'deposit'>('collect')
  const [search, setSearch] = useState('') // kept while the other tab is open
  // Labels are taken by position, so their order in `roleTabs.PENAGIH` must stay collect first,
  // deposit second.
  const [collect, deposit] = roleTabs.PENAGIH
  const frame = {
    header: <HomeHeader />,
    navigation: (
      <BottomNavigation
        showLabels
        value={tab}
        onChange={(_, next) => startTransition(() => setTab(next))}
        data-testid="collector-nav"
      >
        <BottomNavigationAction
          value="collect"
          label={collect}
          icon={<WalkIcon />}
          data-testid="nav-collect"
        />
        <BottomNavigationAction
          value="deposit"
          label={deposit}
          icon={<OutboxIcon />}
          data-testid="nav-deposit"
        />
      </BottomNavigation>
    ),
  }
  // Only one tab is mounted at a time: state held inside a tab is gone after a switch.
  return tab === 'collect' ? (
    <CollectTab {...frame} search={search} onSearch={setSearch} />
  ) : (
    <DepositTab {...frame} />
  )
}
