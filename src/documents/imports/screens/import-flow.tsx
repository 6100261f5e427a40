/*
 * Runs an import as one async function that opens a screen, waits for how it closes and goes on
 * from there. The file and the opened answer stay the same throughout, while the mapping may
 * change with each round of the loop. Closing the preview with 'ubah-pasangan' starts another
 * round from the latest mapping; any other end finishes the flow.
 */
import { actQuietly, ask } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { push } from '../../../page/stack/stack'
import type { ImportMapping } from '../../../shared/import-mapping'
import type { ImportPurpose } from '../answers/offered-imports'
import { ColumnMappingScreen } from './column-mapping-screen'
import { ImportPreviewScreen } from './import-preview-screen'
import { pickImportFile } from './pick-import-file'

/** From picking a file over matching its columns, where that is needed, to the preview and back. */
export function useImportFlow(purpose: ImportPurpose, { isMigrationStep = false } = {}) {
  async function runImportFlow(): Promise<void> {
    const file = await pickImportFile()
    if (!file) return
    const opened = await ask('imports', 'open', file, purpose)
    let { mapping, isRemembered, needsMapping } = opened
    do {
      if (needsMapping) {
        const chosen = await push<ImportMapping>(close => (
          <ColumnMappingScreen opened={opened} initial={mapping} close={close} />
        ))
        if (!chosen) return
        mapping = chosen
        isRemembered = false
        // Not waited for: the page below would show until the preview opens.
        actQuietly('imports', 'rememberMapping', file, { purpose, mapping })
      }
      // Built before the push, not while rendering: the preview asks again whenever it gets
      // another choice object.
      const preview = { file, opened, choice: { purpose, mapping }, isRemembered, isMigrationStep }
      const end = await push<'ubah-pasangan'>(close => <ImportPreviewScreen {...preview} close={close} />)
      needsMapping = end === 'ubah-pasangan'
    } while (needsMapping)
  }

  return useTask(runImportFlow)
}
