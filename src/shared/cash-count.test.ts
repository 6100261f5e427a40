import { expect, test } from 'vitest'
import { readCount } from './cash-count'

test.each([
  ['just what the shift took', 100_000, 100_000],
  ['less than that', 95_000, 100_000],
  ['some of the box', 700_000, 1_660_000],
  ['the whole box', 1_660_000, 1_660_000],
  ['more than the box holds', 1_700_000, 1_660_000],
  ['that, with the change that the officer brought', 1_680_000, 1_680_000],
])('a count of %s goes by one sum of the books', (_, counted, sum) => {
  const booked = { sum: 1_660_000, others: [100_000], carried: 20_000 }
  expect(readCount(booked, counted)).toMatchObject({ sum, gap: counted - sum })
})
