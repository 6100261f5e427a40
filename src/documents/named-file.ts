import { requirePermission, type ServiceContext } from '../core/service-context'
import type { Permission } from '../shared/labels/access'
import { type ImportTable, readTabularFile } from './tabular-file'

/** A file as it crosses the door, in either direction. */
export interface NamedFile {
  readonly name: string
  readonly content: Blob
}

export const namedFile = (name: string, content: BlobPart, type: string): NamedFile => ({
  name,
  content: new Blob([content], { type }),
})

export const xlsxFile = (baseName: string, bytes: Uint8Array<ArrayBuffer>): NamedFile =>
  namedFile(`${baseName}.xlsx`, bytes, 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet')

/**
 * Lets a service of tables take a picked file. The page keeps the file and sends it with each step: 5,000 read rows
 * would stall it every time that they cross the door. Whoever lacks the right is refused before it is read.
 */
export const takingFile =
  <Args extends unknown[], Result>(
    right: Permission,
    service: (context: ServiceContext, table: ImportTable, ...args: Args) => Result,
    whenTooLong?: string,
  ) =>
  async (context: ServiceContext, { name, content }: NamedFile, ...args: Args): Promise<Result> => {
    requirePermission(context, right)
    const table = readTabularFile(
      { progress: context.progress, whenTooLong },
      new Uint8Array(await content.arrayBuffer()),
      name,
    )
    return service(context, table, ...args)
  }
