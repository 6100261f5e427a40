import { read } from '../app/door'
import { firstScreen } from './first-screen'

/** What the frame itself asks, whatever feature is on screen. */
export const shell = {
  firstScreen: read.open(env => ({ screen: firstScreen(env), userId: env.session?.id })),
  /** The bytes of a stored photo or picture; a path's content never changes. */
  photo: read(({ files }, path: string) => files.get(path)),
}
