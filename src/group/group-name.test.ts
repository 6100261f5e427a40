/*
 * Follows one group through three sets of books, the main group's, its arisan's and a second
 * place's, and checks which name each one shows and which one a rename changes.
 */
import { expect, test } from 'vitest'
import { insertRow } from '../core/database'
import { setManagedOutlet } from '../core/device-location'
import { aGroup } from '../testing/group'
import { businessName } from './business-profile'
import { mergeDuesSettings } from './settings'

test('the home names the place only when there are several, and the arisan by its own name', async () => {
  const { db, context, ask } = await aGroup()
  const group = businessName(db)
  const title = async () => (await ask('home', 'page')).title
  const open = (id: string, name: string) =>
    insertRow(db, 'locations', { id, name, created_at: 'now', updated_at: 'now' })

  open('arisan', 'Arisan Ibu-ibu')
  mergeDuesSettings(context, { arisanGroup: { id: 'arisan' } })
  // The arisan is a second location by now, yet it does not make the title name a place.
  expect(await title()).toBe(group)
  setManagedOutlet(db, 'arisan')
  expect(await title()).toBe('Arisan Ibu-ibu')
  await ask('group', 'saveProfile', { name: ' Arisan PKK ', phone: '0812' })
  expect(await ask('group', 'profile')).toMatchObject({ name: 'Arisan PKK', phone: '0812' })
  // The rename went to the arisan's location, trimmed, and left the main group's name alone.
  expect([await title(), businessName(db)]).toEqual(['Arisan PKK', group])
  open('east', 'Pos Timur')
  setManagedOutlet(db, 'east')
  expect(await title()).toBe(`${group} · Pos Timur`)
})
