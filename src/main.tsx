import { AppFrame } from './page/app-frame'
import { useAnswer } from './page/door'
import { useProgress } from './page/progress'
import { startProgram } from './page/start'
import { AppIdentity, editionProfileVivov } from './shared/identity'

const screens = {
  welcome: () => <p>Selamat datang</p>,
  branch: () => <p>Cabang</p>,
  signIn: () => <p>Masuk</p>,
  home: () => <p>Beranda</p>,
}

function Program() {
  const { screen, userId } = useAnswer('shell', 'firstScreen')
  const Screen = screens[screen]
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
