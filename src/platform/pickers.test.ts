/*
 * Swaps a Blob's stream for one that fails or closes at once: a read error and 0 of 6 bytes must
 * both lead to the same advice.
 */
import { expect, test } from 'vitest'
import { copyPicked } from './pickers'

test.each<[string, UnderlyingDefaultSource]>([
  [
    'is out of reach',
    { pull: stream => stream.error(new DOMException('could not be read', 'NotReadableError')) },
  ],
  ['ends in the middle', { start: stream => stream.close() }],
])('a file in a cloud that %s must first be stored on the phone', async (_, source) => {
  const file = new Blob(['backup'])
  file.stream = () => new ReadableStream(source)
  await expect(copyPicked(file)).rejects.toThrow('Simpan dulu di HP ini')
})
