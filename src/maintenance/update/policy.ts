import { isDayOld } from '../../core/time'
import type { UpdateFeed, UpdateFeedFile } from './feed'
import type { InstalledPackage } from './package'
import type { UpdateSettings } from './settings'

export type UpdateKind = 'optional' | 'forced'

/** A release that is newer than the running program, and fits it. */
export interface UpdateCheckResult {
  kind: UpdateKind
  feed: UpdateFeed
  file: UpdateFeedFile
}

export type UpdateAction = 'nothing' | 'offer' | 'wait' | 'block'

export function evaluateUpdate(feed: UpdateFeed, installed: InstalledPackage): UpdateCheckResult | undefined {
  const file = pickUpdateFile(feed, installed.abis)
  if (!file) return undefined
  // A rebuild of the same version is an update too.
  const lead =
    compareVersions(feed.version, installed.versionName) || file.versionCode - installed.versionCode
  if (lead <= 0) return undefined
  const isTooOld = compareVersions(installed.versionName, feed.minVersion) < 0
  return { kind: isTooOld ? 'forced' : 'optional', feed, file }
}

/** `busy`: a page lies over the home. Not even a required update takes a half-filled form away. */
export function decideUpdateAction(
  result: UpdateCheckResult | undefined,
  busy: boolean,
  { postponedVersion, postponedAt }: UpdateSettings,
): UpdateAction {
  if (!result) return 'nothing'
  if (busy) return 'wait'
  if (result.kind === 'forced') return 'block'
  return postponedVersion === result.feed.version && !isDayOld(postponedAt) ? 'nothing' : 'offer'
}

const pickUpdateFile = ({ files }: UpdateFeed, abis: readonly string[]): UpdateFeedFile | undefined =>
  [...abis, 'universal'].flatMap(abi => files.filter(file => file.abi === abi))[0]

function compareVersions(a: string, b: string): number {
  const [first, second] = [parseVersion(a), parseVersion(b)]
  for (let i = 0; i < Math.max(first.length, second.length); i++) {
    const difference = (first[i] ?? 0) - (second[i] ?? 0)
    if (difference !== 0) return Math.sign(difference)
  }
  return 0
}

/** What follows the numbers ("-beta", "+7") never counts. */
function parseVersion(text: string): number[] {
  const [numbers] = text.trim().replace(/^v/i, '').split(/[-+ ]/)
  return numbers.split('.').map(part => Number.parseInt(part, 10) || 0)
}
