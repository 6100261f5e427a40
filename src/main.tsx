import { startTransition } from 'react'
import { createRoot } from 'react-dom/client'
import { AppFrame } from './page/app-frame'
import { refreshAnswers, useAnswer } from './page/door'
import { openLine } from './page/line'
import { AppIdentity, editionProfileVivov } from './shared/identity'

AppIdentity.use(editionProfileVivov)
const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
openLine(worker, { changed: refreshAnswers, progress: () => {}, stopped: reason => console.error(reason) })

function App() {
  const photo = useAnswer('shell', 'photo', 'x')
  return <AppFrame pagesKey="x">Halo {String(photo)}</AppFrame>
}
const root = createRoot(document.getElementById('root')!)
startTransition(() => root.render(<App />))
