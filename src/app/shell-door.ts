import { read, write } from './door'

/** What the frame itself asks, whatever feature is on screen. */
export const shell = {
  /** The bytes of a stored photo or picture; a path's content never changes. */
  photo: read.open(({ files }, path: string) => files.get(path)),
  started: write.open(() => true),
}
