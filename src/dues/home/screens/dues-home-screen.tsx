import HomeIcon from 'icon:home'
import { Fragment, startTransition, useEffect, useMemo, useState } from 'react'
import { refreshAnswers, useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { type PageTab, TabbedPage } from '../../../page/frame/tabbed-page'
import { BillsOfMonthScreen } from '../../bills/screens/bills-of-month-screen'
import { draftBills } from '../../bills/screens/draft-bills'
import { CollectorHome } from '../../cashbook/collectors/screens/collector-home'
import { type HomeCardProps, homeCards, memberWord } from './home-cards'
import { HomeHeader } from './home-header'
import { HomeMenu } from './home-menu'
import { billsTab, homeTabs } from './home-tabs'
import { MoneyButtons } from './money-buttons'

export { SupportWatch } from '../../../support/screens/support-watch'

/** What an officer sees after signing in: a collector the round, everybody else the whole group. */
export function DuesHomeScreen() {
  const home = useAnswer('home', 'page')
  useEffect(draftBills, [])
  return home.figures ? (
    <OfficerHome home={home} figures={home.figures} />
  ) : (
    <CollectorHome header={<HomeHeader home={home} />} memberWord={memberWord(home)} />
  )
}

function OfficerHome({ home, figures }: Omit<HomeCardProps, 'openTab'>) {
  // By its place: when the group becomes one of another kind, its tabs are others.
  const [place, setPlace] = useState(0)
  const [asked, askForBills] = useState<{ month: string; during: string; times: number }>()
  // Kept, or the dashboard would be drawn anew whenever another tab opens.
  const { tabs, openTab } = useMemo(() => {
    const during = figures.month
    const bills = asked?.during === during && (
      <BillsOfMonthScreen key={asked.times} firstMonth={asked.month} header={null} />
    )
    const others = homeTabs[home.kind]
      .filter(tab => tab !== billsTab || home.canSeeBills)
      .map(tab => {
        const page = (tab === billsTab && bills) || tab.page
        // Anew each month: where the one that is over still stood, nobody would find what was noted since.
        return { ...tab, page: <Fragment key={during}>{page}</Fragment> }
      })
    const openTab = (key: string, month?: string) => {
      const found = all.findIndex(tab => tab.key === key)
      if (found < 0) return
      return () =>
        startTransition(() => {
          setPlace(found)
          // Anew each time: another month may have been looked at since.
          if (month) askForBills(before => ({ month, during, times: (before?.times ?? 0) + 1 }))
        })
    }
    const dashboard = <Dashboard home={home} figures={figures} openTab={openTab} />
    const all: PageTab[] = [{ key: 'home', label: 'Beranda', icon: <HomeIcon />, page: dashboard }, ...others]
    return { tabs: all, openTab }
  }, [home, figures, asked])
  return (
    <TabbedPage
      header={<HomeHeader home={home} />}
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
      onRefresh={refreshAnswers}
      bottom={
        figures.isSetUp &&
        home.canTakeDues && <MoneyButtons maySpend={figures.money !== undefined && home.canManage} />
      }
    >
      {homeCards.map((Card, place) => (
        <Card key={place} {...props} />
      ))}
      <HomeMenu {...props} />
    </PageFrame>
  )
}
