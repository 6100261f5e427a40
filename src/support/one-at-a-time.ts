import type { AppEnv } from '../app/environment'

/** Lets work run once at a time on an environment: who starts it meanwhile gets `whenBusy` at once. */
export function oneAtATime<Args extends unknown[], Result>(
  whenBusy: Result,
  work: (env: AppEnv, ...args: Args) => Promise<Result>,
): (env: AppEnv, ...args: Args) => Promise<Result> {
  const running = new WeakSet<AppEnv>()
  return async (env, ...args) => {
    if (running.has(env)) return whenBusy
    running.add(env)
    try {
      return await work(env, ...args)
    } finally {
      running.delete(env)
    }
  }
}
