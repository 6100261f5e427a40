import WalkIcon from 'icon:directions_walk'
import OutboxIcon from 'icon:outbox'
import { type ReactNode, useState } from 'react'
import { TabbedPage } from '../../../../page/frame/tabbed-page'
import { roleTabs } from '../../../../shared/labels/group'
import { CollectTab } from './collect-tab'
import { DepositTab } from './deposit-tab'

const [collect, deposit] = roleTabs.PENAGIH

interface CollectorHomeProps {
  header: ReactNode
  /** What the group calls a member: "rumah", "anggota". */
  memberWord: string
}

/** The home of a collector: ask for money at the doors, then give it to the treasurer. */
export function CollectorHome({ header, memberWord }: CollectorHomeProps) {
  const [tab, setTab] = useState('collect')
  return (
    <TabbedPage
      header={header}
      tabs={[
        { key: 'collect', label: collect, icon: <WalkIcon />, page: <CollectTab memberWord={memberWord} /> },
        { key: 'deposit', label: deposit, icon: <OutboxIcon />, page: <DepositTab /> },
      ]}
      value={tab}
      onChange={setTab}
      testId="collector"
    />
  )
}
