/*
 * Spies on the prototype, so that all handles draw on one count of free bytes.
 */
import { vi } from 'vitest'
import { SyncAccessHandle } from './opfs'

/** A device on which files can grow by so many bytes in all. */
export function leaveRoomFor(bytes: number): void {
  // Taken before the spies are set, or these would call themselves.
  const { write, truncate } = SyncAccessHandle.prototype
  let free = bytes
  vi.spyOn(SyncAccessHandle.prototype, 'write').mockImplementation(function (
    this: SyncAccessHandle,
    source,
    options,
  ) {
    // Overwriting costs nothing: 10 bytes at 95 in a file of 100 take 5.
    const growth = Math.max(0, (options?.at ?? 0) + source.byteLength - this.getSize())
    if (growth > free) throw new DOMException('full', 'QuotaExceededError')
    free -= growth
    return write.call(this, source, options)
  })
  vi.spyOn(SyncAccessHandle.prototype, 'truncate').mockImplementation(function (
    this: SyncAccessHandle,
    size,
  ) {
    // Counted before the cut, while the old size can still be read.
    free += this.getSize() - size
    truncate.call(this, size)
  })
}
