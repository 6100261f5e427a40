import { expect, test } from 'vitest'
import { copyPicked } from './pickers'

test('a file in a cloud that is out of reach must first be stored on the phone', async () => {
  const file = new Blob(['backup'])
  const failure = new DOMException('could not be read', 'NotReadableError')
  file.stream = () => new ReadableStream({ pull: stream => stream.error(failure) })
  await expect(copyPicked(file)).rejects.toThrow('Simpan dulu di HP ini')
})
