/*
 * Tries the built-in sample group: it has to work offline, survive a reload and be gone once a
 * group is created. A second test, with a server, checks that the sample never calls it.
 */
import { expect, test } from '@playwright/test'
import { enterSample, goOffline, lock, reload, submitNewGroup } from './steps'
import { test as withServer } from './with-server'

test('the sample is tried without a network, outlives a reload, and leaves nothing behind', async ({
  page,
}) => {
  // Cut off before the sample is entered, so its 46 houses can't come from the network.
  await goOffline(page)
  await enterSample(page)
  await expect(page.getByTestId('home-members')).toContainText('46 rumah aktif')

  await lock(page)
  await expect(page.getByText('PIN semua pengurus contoh: 9595')).toBeVisible()
  await reload(page)
  await page.getByTestId('nav-cash').click()
  await page.getByTestId('vivov-sample-exit').click()

  // A group with its set-up still to do shows that no house of the sample was carried over.
  await submitNewGroup(page)
  await expect(page.getByTestId('home-setup-go')).toBeVisible()
  await expect(page.getByTestId('vivov-sample-ribbon')).toBeHidden()
})

withServer('the sample sends nothing, and says so of itself', async ({ page, server }) => {
  await enterSample(page)
  await page.getByTestId('home-sync').click()
  await expect(page.getByTestId('sync')).toContainText('Ini kelompok contoh')
  expect(server.calls).toEqual([])
})
