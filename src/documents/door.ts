import { write } from '../app/door'
import { readTabularFile } from './tabular-file'

export const documents = {
  /** An action although it writes nothing: a tap starts it, and its error tells what is wrong with the file. */
  readTable: write(async (context, file: Blob, fileName: string) =>
    readTabularFile(context, new Uint8Array(await file.arrayBuffer()), fileName),
  ),
}
