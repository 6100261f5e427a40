import DownloadIcon from 'icon:download'
import UploadIcon from 'icon:upload'
import { type ReactNode, useEffect, useRef } from 'react'
import { Button, ButtonRow } from '../../../page/buttons/button'
import { useTask } from '../../../page/feedback'
import { PageFrame } from '../../../page/frame/frame'
import { Card } from '../../../page/layout/stacks'
import type { NamedFile } from '../../named-file'
import { FileButton, GuideLine } from './parts'
import { pickImportFile } from './pick-import-file'

interface SheetImportPageProps {
  title: string
  guide: readonly string[]
  template: { build: () => Promise<NamedFile>; subject: string }
  /** Nothing while no file can be imported. */
  onFile?: (file: NamedFile) => Promise<unknown>
  /** Saves the file that is shown. Not offered while another one is picked and read. */
  save?: ReactNode
  /** The file that is shown: when it changes, the page goes back to its top. */
  file?: NamedFile
  testId: string
  /** What became of a file. It stands above the guide, which would push it off the screen. */
  children?: ReactNode
}

/** An import on one page: a template to fill in, a file to pick, and what it holds. */
export function SheetImportPage({
  title,
  guide,
  template,
  onFile,
  save: saveArea,
  file,
  testId,
  children,
}: SheetImportPageProps) {
  const pick = useTask(async () => {
    const picked = await pickImportFile()
    if (picked) await onFile?.(picked)
  })
  const save = !pick.busy && saveArea
  const inColumn = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the file is the occasion
  useEffect(() => {
    inColumn.current?.closest('[data-scroll-area]')?.scrollTo(0, 0)
  }, [file])
  const buttons = onFile && (
    <ButtonRow>
      <FileButton {...template} icon={<DownloadIcon />} testId="import-template">
        Unduh templat
      </FileButton>
      <Button
        variant={save ? 'outlined' : 'filled'}
        icon={<UploadIcon />}
        busy={pick.busy}
        onClick={pick}
        testId="import-pick"
      >
        Pilih file
      </Button>
    </ButtonRow>
  )
  return (
    <PageFrame title={title} testId={testId} bottom={save || buttons}>
      {save && buttons}
      {children}
      <div ref={inColumn}>
        <Card>
          {guide.map(line => (
            <GuideLine key={line}>{line}</GuideLine>
          ))}
        </Card>
      </div>
    </PageFrame>
  )
}
