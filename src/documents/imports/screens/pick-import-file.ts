import { chooseFile, copyPicked } from '../../../page/device'
import type { NamedFile } from '../../named-file'

/**
 * Of any type: phones know a CSV file under many. It is copied at once, so that what is saved is what the preview
 * showed, also when the person changes the file meanwhile.
 */
export async function pickImportFile(): Promise<NamedFile | undefined> {
  const file = await chooseFile({ accept: '' })
  return file && { name: file.name, content: await copyPicked(file) }
}
