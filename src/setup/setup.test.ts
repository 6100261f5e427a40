/*
 * Builds a fresh group five times, logs how long each takes, and expects undefined for photo 'x'.
 */
import { expect, test } from 'vitest'
import { aGroup } from '../testing/group'

for (let i = 0; i < 5; i++)
  test(`t${i}`, async () => {
    const t = Date.now()
    const group = await aGroup()
    console.log(Date.now() - t, group.as('CASHIER').user.name)
    expect(await group.ask('shell', 'photo', 'x')).toBeUndefined()
  })
