import { degreesToE6, type GeoPointE6 } from '../shared/listing/map-point'

/** Why no position came. */
export type GpsProblem = 'denied' | 'deniedForever' | 'serviceOff' | 'timeout' | 'failed'

const TIME_LIMIT_MS = 20_000
/** The browser's limit begins when the person has answered it. Some tell nothing of a question that is left open. */
const WITH_QUESTION_MS = 60_000

/** By the code of the browser's error. It doesn't say that location is off, only that there is no position to be had. */
const problems: Partial<Record<number, GpsProblem>> = { 1: 'denied', 2: 'serviceOff', 3: 'timeout' }

/** Where the phone is, as exactly as it can tell. The browser asks the person for leave when it has none. */
export async function locateCurrentPosition(): Promise<GeoPointE6 | GpsProblem> {
  try {
    const { coords } = await new Promise<GeolocationPosition>((resolve, reject) => {
      navigator.geolocation.getCurrentPosition(resolve, reject, {
        enableHighAccuracy: true,
        timeout: TIME_LIMIT_MS,
      })
      setTimeout(reject, WITH_QUESTION_MS, { code: 1 })
    })
    return {
      latE6: degreesToE6(coords.latitude),
      lngE6: degreesToE6(coords.longitude),
      accuracyM: coords.accuracy,
    }
  } catch (error) {
    const problem = problems[(error as GeolocationPositionError).code] ?? 'failed'
    return problem === 'denied' && (await isRefusedForGood()) ? 'deniedForever' : problem
  }
}

/** "Block" holds from the first time on: the browser won't ask again. Web views can't be asked about permissions. */
async function isRefusedForGood(): Promise<boolean> {
  const permission = await navigator.permissions?.query({ name: 'geolocation' }).catch(() => undefined)
  return permission?.state === 'denied'
}
