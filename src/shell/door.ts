import { read } from '../app/door'
import { updateAction } from '../maintenance/update/controller'
import { firstScreen } from './first-screen'
import { loadPhoto } from './photos'

/** What the frame itself asks, whatever feature is on screen. */
export const shell = {
  firstScreen: read.open(env => ({
    screen: firstScreen(env),
    userId: env.session?.id,
    update: updateAction(env, false),
  })),
  photo: read(loadPhoto),
}
