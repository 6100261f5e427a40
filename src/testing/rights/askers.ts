import type { ArgsOf } from '../../app/door'
import type { Doors } from '../../doors'
import type { Known } from './known'

/**
 * Who knocks at every door. The stranger is signed in and has no right at all; the reader may only see members, the
 * clerk only bills; the collector serves block A.
 */
export const everybody = [
  'nobody',
  'stranger',
  'reader',
  'clerk',
  'collector',
  'treasurer',
  'chair',
  'owner',
] as const

export type Asker = (typeof everybody)[number]

export const owner: readonly Asker[] = ['owner']
export const chairs: readonly Asker[] = ['chair', ...owner]
/** Who keeps the group's records. */
export const managers: readonly Asker[] = ['treasurer', ...chairs]
/** Who may see the group's money. */
export const financeViewers: readonly Asker[] = ['reader', ...managers]
/** Who may see a bill outside the collector's block. */
export const billViewers: readonly Asker[] = ['clerk', ...managers]
/** Who takes money and keeps a shift. */
export const cashHolders: readonly Asker[] = ['collector', ...managers]
export const signedIn: readonly Asker[] = everybody.filter(asker => asker !== 'nobody')

export interface Right<Args> {
  /** All others must be refused. */
  may: readonly Asker[]
  /**
   * With these, those who may ask are tried too, and their answers searched for what they may not see. Without, the
   * entry gets empty objects and must refuse before it looks at them.
   */
  args?: (known: Known) => Args
}

/** A line for each entry of a door. */
export type Rights<Feature extends keyof Doors> = {
  [Entry in keyof Doors[Feature]]: Right<ArgsOf<Doors[Feature][Entry]>>
}
