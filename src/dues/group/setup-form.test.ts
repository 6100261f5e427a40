/*
 * Checks on a test group that the set-up form stops offering a fee once the group has it.
 */
import { expect, test } from 'vitest'
import { aGroup } from '../../testing/group'
import { runVivovSetup } from './first-setup'
import { loadSetupForm } from './setup-form'

test('a second set-up offers only what the group lacks, so that changed prices stay', async () => {
  const { context } = await aGroup()
  // A function, so that each call loads the form anew, before the set-up and after it.
  const offered = () => loadSetupForm(context).templates.map(({ code }) => code)
  expect(offered()).toContain('keamanan')
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 60_000 } }]
  runVivovSetup(context, { address: '', area: '', fees, houses: [], startMonth: '2025-02', dueDay: 5 })
  expect(offered()).not.toContain('keamanan')
  expect(loadSetupForm(context)).toMatchObject({ isFirst: false, dueDay: 5 })
})
