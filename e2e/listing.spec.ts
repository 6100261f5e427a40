/*
 * Runs two flows in a real browser: setting up a group with the network cut, and putting a group
 * on the public map. Two test functions are in use: Playwright's own runs without a server, the
 * one from `./with-server` also hands in a `server` that keeps the listings it receives. The
 * second test builds up a single profile step by step, from a refused save to an accepted one, so
 * its steps depend on their order.
 */
import { expect, test as withoutServer } from '@playwright/test'
import { createGroup, openSettings } from './steps'
import { test } from './with-server'

withoutServer(
  'the wizard finds a district without a network, and offers no list of villages without a server',
  async ({ page }) => {
    await createGroup(page)
    // Only once a service worker controls the page can it answer requests in place of the network.
    // Cut off any earlier, the page could fail to load what it still needs.
    await page.waitForFunction(() => navigator.serviceWorker.controller)
    await page.context().setOffline(true)

    await page.getByTestId('home-setup-go').click()
    await page.getByTestId('setup-region').fill('cibiru')
    await page.getByTestId('pp-region-hit-0').click()
    await expect(page.getByTestId('setup-region-picked')).toHaveText('Cibiru, Kota Bandung, Jawa Barat')

    await expect(page.getByTestId('setup-area')).toBeVisible()
    // A count of zero also holds for a step that isn't drawn yet, so the field for typing is
    // awaited first.
    await expect(page.getByTestId('setup-area-pick')).toHaveCount(0)
    await page.getByTestId('setup-save').click()
    await expect(page.getByText('10 rumah siap')).toBeVisible()
  },
)

test('an owner puts the group on the map, at the point that the GPS gives', async ({
  page,
  context,
  server,
}) => {
  const tap = (testId: string) => page.getByTestId(testId).click()
  const tile = page.getByTestId(/^public-profile-tile-/)
  await createGroup(page)
  await openSettings(page, 'profile')
  await expect(tile).toContainText('belum ada kategori, wilayah & titik lokasi')
  await tile.click()

  // Asks to be listed while the profile is still empty: the save must be refused and mark six
  // fields. The steps below fill them in.
  await page.getByTestId('pp-listed').check()
  await tap('pp-save')
  await expect(page.getByText('Periksa 6 isian yang ditandai merah')).toBeVisible()

  await tap('pp-group')
  await tap('pp-group-kinclong')
  await tap('pp-pick-types')
  await page.getByTestId('pp-type-search').fill('londri')
  await page.getByTestId('pp-pick-kinclong.laundry-kiloan').check()
  await tap('pp-pick-done')
  await page.getByTestId('pp-region-search').fill('cibiru')
  await tap('pp-region-hit-0')

  await context.grantPermissions(['geolocation'])
  await context.setGeolocation({ latitude: -6.9147444, longitude: 107.60981, accuracy: 250 })
  await tap('pp-gps')
  await expect(page.getByTestId('gps-weak')).toContainText('± 250 m')
  // The new position has to be in place before the second attempt, which reads the GPS again. Its
  // 12.5 m is shown as 13.
  await context.setGeolocation({ latitude: -6.9147444, longitude: 107.60981, accuracy: 12.5 })
  await page.getByRole('button', { name: 'Coba lagi' }).click()
  await expect(page.getByTestId('gps-accuracy')).toHaveText('Dari GPS · ± 13 m')

  await tap('pp-more')
  await tap('pp-subarea')
  await page.getByRole('button', { name: 'Cipadung' }).click()
  await expect(page.getByTestId('pp-preview')).toContainText('Cipadung, Cibiru, Kota Bandung, Jawa Barat')
  await tap('pp-save')
  await expect(tile).toContainText('Tampil di peta Lumeka')

  await tile.click()
  await expect(page.getByTestId('pp-status')).toContainText('/toko/kota-bandung/rt-05-melati')
  // -6.9147444 degrees times a million is -6,914,744.4, stored as the whole number -6,914,744.
  // Other fields may stand beside these three, but the arrays must match in length: one delivery
  // with one outlet.
  const profile = { latitude_e6: -6_914_744, location_source: 'GPS', location_accuracy_m: 13 }
  expect(server.directory.received).toMatchObject([{ outlets: [{ profile }] }])

  // A closing that is over lies before every day that can be picked: the calendar opens at today.
  await tap('pp-more')
  await tap('pp-closed-until')
  await page.getByRole('button', { name: 'Hari ini' }).click()
  // 70 days of 86,400,000 ms each put the closing day picked above well into the past.
  await page.clock.setSystemTime(Date.now() + 70 * 86_400_000)
  await tap('pp-closed-until')
  await expect(page.locator('[aria-current=date]')).toBeFocused()
})
