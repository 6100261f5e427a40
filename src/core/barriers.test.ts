/*
 * Walks one group through the barriers to sync, from switched off to no server, asking again after
 * each change of state.
 */
import { expect, test } from 'vitest'
import { requireServiceContext } from '../app/environment'
import { connect } from '../testing/connected'
import { aGroup } from '../testing/group'

test('residents are reached only by books that travel', async () => {
  const group = await aGroup()
  const { env, ask, as, context } = group
  const barrier = () => requireServiceContext(env).barrierTo('sync')
  expect(barrier()).toEqual({ kind: 'SYNC_OFF', canSwitchOn: true })
  env.session = as('PETUGAS').user
  expect(barrier()).toEqual({ kind: 'SYNC_OFF', canSwitchOn: false })

  env.session = context.user
  connect(group)
  await ask('sync', 'switchOn')
  await env.syncService.running
  expect(barrier()).toBeUndefined()
  // An empty credential names no group while the books still do, so they need a join code and
  // count as not travelling although sync stays enabled.
  await env.apiAccess.credential.save({}) // as on a phone that got these books as a backup
  expect(barrier()?.kind).toBe('SYNC_OFF')
  Object.assign(env.apiAccess, { baseAddress: '' })
  expect(barrier()?.kind).toBe('NO_SERVER')
})
