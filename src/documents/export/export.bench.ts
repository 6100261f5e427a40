import { bench, describe } from 'vitest'
import { megabytesOf } from '../../testing/memory'
import { aNeighbourhood } from '../../testing/neighbourhood'
import { exportAllData } from './export-all'

// 1,000 houses with three years of payments. The memory is the worker's: the archive itself is the browser's to keep.

const context = await aNeighbourhood()
let size = 0
const run = () => {
  size = exportAllData(context).content.size
}

describe('the export of everything', () => {
  const memory = megabytesOf(run).toFixed(0)
  const options = { warmupIterations: 0, warmupTime: 0, iterations: 1, time: 0 }
  bench(`${(size / 1024 / 1024).toFixed(0)} MB of archive, ${memory} MB of memory`, run, options)
})
