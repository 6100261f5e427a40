import { shell } from './app/shell-door'

/** Every feature's door: what screens may ask, in one list. */
export const doors = { shell }

export type Doors = typeof doors
