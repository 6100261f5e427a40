import type { EnvHost } from '../app/environment'

/** For an environment that no worker runs. A test that changes the books takes `aRunningPhone`. */
export const noHost: EnvHost = {
  reopen: () => Promise.reject(new Error('no worker runs this environment')),
  tellChanged() {},
}
