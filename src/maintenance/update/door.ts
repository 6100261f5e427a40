/*
 * Offers the update controller to the pages as reads and writes, and puts together what the update
 * page shows. That page joins the state of this run, the stored settings and the last feed as
 * judged for the installed package.
 */
import { read, write } from '../../app/door'
import type { AppEnv } from '../../app/environment'
import {
  availableUpdate,
  cancelUpdateDownload,
  checkForUpdate,
  markUpdateBlocked,
  onInstallResult,
  postponeOfferedUpdate,
  setUpdateChannel,
  startUpdate,
  updateAction,
  updateState,
} from './controller'
import { queryInstalledPackage } from './package'
import { loadUpdateSettings } from './settings'

/** New versions of the program. Open before sign-in: a version that must be updated lets nobody in. */
export const update = {
  page: read.open(loadUpdatePage),
  action: read.open(updateAction),
  check: write.open(checkForUpdate),
  setChannel: write.open(setUpdateChannel),
  postpone: write.open(postponeOfferedUpdate),
  block: write.open(markUpdateBlocked),
  start: write.open(startUpdate),
  cancel: write.open(cancelUpdateDownload),
  installResult: write.open(onInstallResult),
}

function loadUpdatePage(env: AppEnv) {
  // `readyCode` is compared with the code of the current release, so a package fetched for another
  // version code does not count as ready.
  const { phase, receivedBytes, error, info, readyCode } = updateState(env)
  const { channel, lastCheckAt, lastFeed } = loadUpdateSettings(env.db)
  // Undefined without a fitting release, and `release` is then undefined too. `receivedShare` is
  // measured against the download itself, even where `size` shows `programSize`: 400 of 1,000
  // bytes give 0.4.
  const result = availableUpdate(env)
  const release = result && {
    version: result.feed.version,
    releaseDate: result.feed.releaseDate,
    notes: result.feed.notes,
    isForced: result.kind === 'forced',
    size: result.file.programSize ?? result.file.size,
    receivedShare: receivedBytes / result.file.size,
    isReady: readyCode === result.file.versionCode,
  }
  return {
    installed: queryInstalledPackage().versionName,
    channel,
    lastCheckAt,
    hasFeed: lastFeed !== null,
    phase,
    error,
    info,
    release,
  }
}
