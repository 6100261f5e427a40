import type { AppDatabase } from '../core/database'
import type { DeviceIdentity } from '../core/device-identity'
import { newId } from '../core/ids'
import { getSetting, putSetting } from '../core/settings'
import { nowIso } from '../core/time'
import { readDeviceInfo } from '../platform/device'
import { AppIdentity } from '../shared/identity'

/** Browsers give no device id: the phone makes one for itself and keeps it. */
export async function loadDeviceIdentity(db: AppDatabase): Promise<DeviceIdentity> {
  const { model = 'Android' } = await readDeviceInfo()
  return {
    deviceId: getSetting<{ id?: string }>(db, 'device')?.id || rememberedCode(db),
    model,
    appVersion: AppIdentity.current.version,
    platform: 'android',
  }
}

/** What reports tell of the device. */
export interface PlatformInfo {
  platform: string
  packageId: string
  abi?: string
  osText?: string
  model?: string
}

export async function readPlatformInfo(): Promise<PlatformInfo> {
  const { abi, release, model } = await readDeviceInfo()
  const osText = release && `Android ${release}`
  return { platform: 'android', packageId: AppIdentity.current.androidPackage, abi, osText, model }
}

function rememberedCode(db: AppDatabase): string {
  const id = fallbackDeviceCode()
  putSetting(db, 'device', { id }, nowIso())
  return id
}

/** From the part of an id that is random rather than time. */
export function fallbackDeviceCode(): string {
  const digits = newId().replaceAll('-', '').toUpperCase()
  return `ZD-${digits.slice(16).match(/.{4}/g)!.join('-')}`
}
