/*
 * Finds a Chromium that can be started, or installs one where the search will look.
 */
import { execFileSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { chromium } from '@playwright/test'

const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']

/** The path of a Chromium on this machine, or nothing. */
export function findBrowser() {
  // The order is the preference: the named program, then those on the PATH, then Playwright's own.
  const places = [process.env.CHROMIUM_PATH, ...programsOnPath(), chromium.executablePath()]
  return places.find(path => path && isProgram(path))
}

function programsOnPath() {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.flatMap(folder => names.map(name => join(folder, name)))
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** Fetches one in the way that fits the machine. */
export function installBrowser() {
  // Throws when the program fails, so callers must catch it.
  const run = (program, ...args) => execFileSync(program, args, { stdio: 'inherit' })
  // Windows has no `getuid`, hence the `?.`; there the answer is false and Playwright's installer
  // runs.
  const isDebianAsRoot = process.getuid?.() === 0 && isProgram('/usr/bin/apt-get')
  if (isDebianAsRoot) {
    run('apt-get', 'update', '-qq')
    run('apt-get', 'install', '-y', '-qq', 'chromium')
  } else {
    run(process.execPath, 'node_modules/@playwright/test/cli.js', 'install', 'chromium')
  }
}
