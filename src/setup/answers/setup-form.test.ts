/*
 * Checks how the set-up form changes between a group's first set-up and a later one.
 */
import { expect, test } from 'vitest'
import { aGroup } from '../../testing/group'
import { runVivovSetup } from '../first-setup'
import { loadSetupForm } from './setup-form'

test('a second set-up offers only what the group lacks, and proposes no fee that it declined', async () => {
  const { context } = await aGroup()
  // Both helpers load the form anew at each call, so they show the state before and after the run.
  const offered = () => loadSetupForm(context).templates.map(({ code }) => code)
  const proposed = () => loadSetupForm(context).templates.filter(({ isProposed }) => isProposed)
  expect(proposed().map(({ code }) => code)).toEqual(['keamanan', 'sampah', 'kas'])
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 60_000 } }]
  runVivovSetup(context, { address: '', area: '', fees, houses: [], startMonth: '2025-02', dueDay: 5 })
  expect(offered()).not.toContain('keamanan')
  // Sampah and kas were proposed at first but not chosen, so they aren't proposed again.
  expect(proposed()).toEqual([])
  expect(loadSetupForm(context)).toMatchObject({ isFirst: false, dueDay: 5 })
})
