import { useQuery, useSuspenseQuery } from '@tanstack/react-query'
import { lazy, useEffect } from 'react'
import { StaffLoginScreen } from './access/screens/staff-login-screen'
import { useUpdatePrompt } from './maintenance/update/screens/update-prompt'
import { AppFrame } from './page/app-frame'
import { answers, useAnswer } from './page/door'
import { offerProblemReports } from './page/messages/messages'
import { tellOfLostPhoto } from './page/photos/lost-photo'
import { useProgress } from './page/progress'
import { startPushMessaging } from './page/push'
import { startProgram } from './page/start'
import { askForPersistence } from './platform/persistence'
import { BranchChoiceScreen } from './setup/screens/branch-choice-screen'
import { WelcomeScreen } from './setup/screens/welcome-screen'
import { AppIdentity, editionProfileVivov } from './shared/identity'

/**
 * With the home come most of the pages: they load while the officer signs in. Asked for like an answer, as that
 * needs no Suspense boundary.
 */
const homePages = {
  queryKey: ['pages'],
  queryFn: () => import('./dues/home/screens/dues-home-screen'),
  staleTime: 'static',
} as const

/** Until then the first screen has the phone to itself. */
const FIRST_SCREEN_DRAWN_MS = 150

function HomeScreen() {
  const { DuesHomeScreen } = useSuspenseQuery(homePages, answers).data
  return <DuesHomeScreen />
}

/** Beside the pages, not among them: a page that is covered rests. */
function SessionWatch() {
  const pages = useQuery(homePages, answers).data // when they don't load, the home says so
  return pages && <pages.SupportWatch />
}

const screens = {
  update: lazy(async () => ({
    default: (await import('./maintenance/update/screens/forced-update-screen')).ForcedUpdateScreen,
  })),
  welcome: WelcomeScreen,
  branch: BranchChoiceScreen,
  signIn: StaffLoginScreen,
  home: HomeScreen,
}

function Program() {
  const { screen, userId, update } = useAnswer('shell', 'firstScreen')
  const Screen = screens[screen]
  useUpdatePrompt(update, userId !== undefined)
  useEffect(() => {
    const timer = setTimeout(() => answers.prefetchQuery(homePages), FIRST_SCREEN_DRAWN_MS)
    return () => clearTimeout(timer)
  }, [])
  useEffect(() => {
    if (screen === 'home') askForPersistence() // from now on there is something to lose
  }, [screen])
  useEffect(() => tellOfLostPhoto(userId), [userId])
  return (
    <>
      <AppFrame pagesKey={`${screen} ${userId}`} progress={useProgress()}>
        <Screen />
      </AppFrame>
      {screen === 'home' && <SessionWatch key={userId} />}
    </>
  )
}

AppIdentity.use(editionProfileVivov)
startPushMessaging()
offerProblemReports(async message =>
  (await import('./support/screens/problem-report-form-screen')).reportProblem('error', message),
)
startProgram(
  name => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module', name }),
  <Program />,
)
