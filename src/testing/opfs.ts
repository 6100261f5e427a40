import {
  closeSync,
  fstatSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readdirSync,
  readSync,
  rmSync,
  statSync,
  writeSync,
} from 'node:fs'
import { join } from 'node:path'

/**
 * The browser's private file system under Node, on real files: as much of it as the storage uses.
 * A file that is open can't be opened again, as in the browser.
 */
const openFiles = new Set<string>()

class FileSystemHandle {
  constructor(
    readonly kind: 'file' | 'directory',
    protected readonly path: string,
    readonly name: string,
  ) {}
}

class FileSystemFileHandle extends FileSystemHandle {
  async getFile(): Promise<{ size: number }> {
    return statSync(this.path)
  }

  async createSyncAccessHandle(): Promise<SyncAccessHandle> {
    if (openFiles.has(this.path))
      throw new DOMException(`open already: ${this.name}`, 'NoModificationAllowedError')
    return new SyncAccessHandle(this.path)
  }
}

export class SyncAccessHandle {
  private readonly file: number

  constructor(private readonly path: string) {
    this.file = openSync(path, 'r+')
    openFiles.add(path)
  }

  read(target: Uint8Array, { at = 0 } = {}): number {
    return readSync(this.file, target, 0, target.byteLength, at)
  }

  write(source: Uint8Array, { at = 0 } = {}): number {
    return writeSync(this.file, source, 0, source.byteLength, at)
  }

  getSize(): number {
    return fstatSync(this.file).size
  }

  truncate(size: number): void {
    ftruncateSync(this.file, size)
  }

  /** What is written outlives the process without it; only a power cut would tell the difference. */
  flush(): void {}

  close(): void {
    if (openFiles.delete(this.path)) closeSync(this.file)
  }
}

class FileSystemDirectoryHandle extends FileSystemHandle {
  async getDirectoryHandle(name: string, { create = false } = {}): Promise<FileSystemDirectoryHandle> {
    const path = join(this.path, name)
    if (create) mkdirSync(path, { recursive: true })
    return new FileSystemDirectoryHandle('directory', path, name)
  }

  async getFileHandle(name: string, { create = false } = {}): Promise<FileSystemFileHandle> {
    const path = join(this.path, name)
    if (create) closeSync(openSync(path, 'a'))
    return new FileSystemFileHandle('file', path, name)
  }

  async removeEntry(name: string, { recursive = false } = {}): Promise<void> {
    rmSync(join(this.path, name), { recursive })
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<[string, FileSystemHandle]> {
    for (const entry of readdirSync(this.path, { withFileTypes: true })) {
      const path = join(this.path, entry.name)
      const handle = entry.isDirectory()
        ? new FileSystemDirectoryHandle('directory', path, entry.name)
        : new FileSystemFileHandle('file', path, entry.name)
      yield [entry.name, handle]
    }
  }
}

/** From now on this process keeps its private file system in the folder. */
export function installPrivateFileSystem(folder: string): void {
  const root = new FileSystemDirectoryHandle('directory', folder, '')
  const storage = Object.create({ getDirectory: async () => root })
  Object.assign(globalThis, { FileSystemHandle, FileSystemDirectoryHandle, FileSystemFileHandle })
  Object.defineProperty(globalThis, 'navigator', { value: { storage }, configurable: true })
}
