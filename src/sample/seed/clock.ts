import { setAppClock } from '../../core/time'
import { padTwo } from '../../shared/dates'

/** Moves the time by which records are written. Whoever uses it puts the real clock back. */
export interface SampleClock {
  /** To a day of a month, at that time of UTC. */
  setTo(month: string, day: number, time: string): void
  setBack(minutes: number): void
}

/** It never passes `now`: early in the day, nothing is dated later that day. */
export function sampleClock(now: Date): SampleClock {
  const stopAt = (ms: number) => void setAppClock(() => new Date(Math.min(ms, now.getTime())))
  return {
    setTo: (month, day, time) => stopAt(Date.parse(`${month}-${padTwo(day)}T${time}Z`)),
    setBack: minutes => stopAt(now.getTime() - minutes * 60_000),
  }
}
