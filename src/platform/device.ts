/** What the device tells of itself; browsers keep most of it back, and give no device id at all. */
export interface DeviceInfo {
  /** "iPhone", "Windows" */
  system?: string
  model?: string
  /** The version of Android; absent elsewhere. */
  release?: string
  /** The processor's kind, as Android names it. */
  abi?: string
}

/** The part of `navigator` that is asked. */
export interface DeviceNavigator {
  userAgent: string
  userAgentData?: {
    platform: string
    getHighEntropyValues(hints: string[]): Promise<Partial<Record<string, string>>>
  }
}

const ABIS: Record<string, string> = {
  arm64: 'arm64-v8a',
  arm32: 'armeabi-v7a',
  x8664: 'x86_64',
  x8632: 'x86',
}

/** As browsers name it. Android calls itself Linux, too. */
const SYSTEM = /iPhone|iPad|Windows|Mac|Android|Linux(?!.*Android)/

/** Never fails: what can't be read is left out. */
export async function readDeviceInfo(navigator: DeviceNavigator = globalThis.navigator): Promise<DeviceInfo> {
  const { userAgent, userAgentData: data } = navigator
  const system = SYSTEM.exec(userAgent)?.[0]
  if (!data) return { system, release: /Android ([\d.]+)/.exec(userAgent)?.[1] }
  const hints = ['model', 'platformVersion', 'architecture', 'bitness']
  const told = await data.getHighEntropyValues(hints).catch(() => ({}) as Partial<Record<string, string>>)
  return {
    system,
    model: told.model || undefined,
    release: data.platform === 'Android' ? told.platformVersion?.replace(/(\.0)+$/, '') : undefined,
    abi: ABIS[`${told.architecture}${told.bitness}`],
  }
}
