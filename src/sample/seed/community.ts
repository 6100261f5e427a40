import { appClock, setAppClock } from '../../core/time'
import { sampleClock } from './clock'
import { type EmptyBooks, foundSampleGroup } from './founding'
import { closeMonth, liveMonth } from './months'
import { todaysEvents } from './today'

/**
 * Fills empty books with a neighbourhood and its last three months, through the services that the screens use.
 * Answers its owner's id. Nothing here may be awaited: whatever ran in between would be dated by the sample's clock.
 */
export function seedDemoCommunity({ progress, ...books }: EmptyBooks): string {
  const now = appClock()
  const clock = sampleClock(now)
  const realClock = setAppClock(() => now)
  try {
    const group = foundSampleGroup({ ...books, progress() {} }, clock)
    const steps = [
      ...group.months.map((_, place) => () => liveMonth(group, place)),
      ...group.months.slice(0, 2).map(month => () => closeMonth(group, month)),
      ...todaysEvents.map(event => () => event(group)),
    ]
    steps.forEach((step, done) => {
      progress(done + 1, steps.length + 1)
      step()
    })
    return group.context.user.id
  } finally {
    setAppClock(realClock)
  }
}
