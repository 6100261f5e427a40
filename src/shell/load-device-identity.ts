import type { DeviceIdentity } from '../core/device-identity'
import { newId } from '../core/ids'
import { readDeviceInfo } from '../platform/device'
import type { DeviceValues } from '../platform/device-values'
import { AppIdentity } from '../shared/identity'

/** Browsers give no device id: the phone makes one for itself and keeps it out of the books, whose copies travel. */
export async function loadDeviceIdentity(values: DeviceValues): Promise<DeviceIdentity> {
  const { system = 'Android', model = system } = await readDeviceInfo()
  return {
    deviceId: values.get('device') ?? rememberedCode(values),
    model,
    appVersion: AppIdentity.current.version,
    platform: system.toLowerCase(),
  }
}

function rememberedCode(values: DeviceValues): string {
  const id = fallbackDeviceCode()
  values.put('device', id)
  return id
}

/** From the part of an id that is random rather than time. */
function fallbackDeviceCode(): string {
  const digits = newId().replaceAll('-', '').toUpperCase()
  return `ZD-${digits.slice(16).match(/.{4}/g)!.join('-')}`
}
