import { lazy, useEffect } from 'react'
import { StaffLoginScreen } from './access/screens/staff-login-screen'
import { AppFrame } from './page/app-frame'
import { useAnswer } from './page/door'
import { useProgress } from './page/progress'
import { startProgram } from './page/start'
import { askForPersistence } from './platform/persistence'
import { BranchChoiceScreen } from './setup/screens/branch-choice-screen'
import { WelcomeScreen } from './setup/screens/welcome-screen'
import { AppIdentity, editionProfileVivov } from './shared/identity'

/** With the home come most of the pages: they load while the officer signs in. */
const loadHome = () => import('./dues/group/screens/dues-home-screen')

const screens = {
  welcome: WelcomeScreen,
  branch: BranchChoiceScreen,
  signIn: StaffLoginScreen,
  home: lazy(async () => ({ default: (await loadHome()).DuesHomeScreen })),
}

function Program() {
  const { screen, userId } = useAnswer('shell', 'firstScreen')
  const Screen = screens[screen]
  useEffect(() => {
    loadHome()
  }, [])
  useEffect(() => {
    if (screen === 'home') askForPersistence() // from now on there is something to lose
  }, [screen])
  return (
    <AppFrame pagesKey={`${screen} ${userId}`} progress={useProgress()}>
      <Screen />
    </AppFrame>
  )
}

AppIdentity.use(editionProfileVivov)
startProgram(
  name => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module', name }),
  <Program />,
)
