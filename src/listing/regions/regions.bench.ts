import { bench, describe } from 'vitest'
import { buildRegionsFile } from '../../../scripts/regions-file.mjs'
import { parseRegionsDataset, searchRegionsOffline } from './dataset'

const file = buildRegionsFile()
const dataset = parseRegionsDataset(file)

// A search runs at every keystroke: it should take under a tenth of the load. "ka" has the most hits to sort.
describe(`${dataset.size} regions`, () => {
  bench('load', () => void parseRegionsDataset(file))
  for (const typed of ['ka', 'bandung'])
    bench(`search "${typed}"`, () => void searchRegionsOffline(dataset, typed))
})
