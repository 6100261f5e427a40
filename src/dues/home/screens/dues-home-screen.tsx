import HomeIcon from '@mui/icons-material/HomeOutlined'
import { startTransition, useEffect, useState } from 'react'
import { refreshAnswers, useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { type PageTab, TabbedPage } from '../../../page/frame/tabbed-page'
import { useDraftBills } from '../../bills/screens/draft-bills'
import { CollectorHome } from '../../cashbook/screens/collectors/collector-home'
import { type HomeCardProps, homeCards, memberWord } from './home-cards'
import { HomeHeader } from './home-header'
import { HomeMenu } from './home-menu'
import { homeTabs } from './home-tabs'
import { MoneyButtons } from './money-buttons'

/** What an officer sees after signing in: a collector the round, everybody else the whole group. */
export function DuesHomeScreen() {
  const home = useAnswer('home', 'page')
  const draftBills = useDraftBills()
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the home opens
  useEffect(() => {
    draftBills()
  }, [])
  return home.figures ? (
    <OfficerHome home={home} figures={home.figures} />
  ) : (
    <CollectorHome header={<HomeHeader home={home} />} memberWord={memberWord(home)} />
  )
}

function OfficerHome(props: Omit<HomeCardProps, 'openTab'>) {
  // By its place: when the group becomes one of another kind, its tabs are others.
  const [place, setPlace] = useState(0)
  const openTab = (key: string) => {
    const found = tabs.findIndex(tab => tab.key === key)
    return found < 0 ? undefined : () => startTransition(() => setPlace(found))
  }
  const tabs: PageTab[] = [
    { key: 'home', label: 'Beranda', icon: <HomeIcon />, page: <Dashboard {...props} openTab={openTab} /> },
    ...homeTabs[props.home.kind],
  ]
  return (
    <TabbedPage
      header={<HomeHeader home={props.home} />}
      tabs={tabs}
      value={(tabs[place] ?? tabs[0]).key}
      onChange={key => openTab(key)?.()}
      testId="home"
    />
  )
}

function Dashboard(props: HomeCardProps) {
  const { home, figures } = props
  return (
    <PageFrame
      header={null}
      maxWidth={900}
      onRefresh={refreshAnswers}
      bottom={
        figures.isSetUp &&
        home.canTakeMoney && <MoneyButtons maySpend={figures.money !== undefined && home.canManage} />
      }
    >
      {homeCards.map((Card, place) => (
        <Card key={place} {...props} />
      ))}
      <HomeMenu {...props} />
    </PageFrame>
  )
}
