import type { ServiceContext } from '../core/service-context'
import type { AppEnv } from './environment'

/** One thing that screens may ask of a feature. */
export interface Entry<Kind extends 'read' | 'write', Args extends unknown[], Result> {
  readonly kind: Kind
  /** Whether it also answers while nobody is signed in. */
  readonly open: boolean
  readonly service: (context: never, ...args: Args) => Result
  /** Whether an open one gets a `LongWork` in place of the environment. */
  readonly long?: true
}

export type ArgsOf<E> = E extends Entry<'read' | 'write', infer Args, unknown> ? Args : never

/** What an entry answers, as it arrives on the other side. */
export type AnswerOf<E> = E extends Entry<'read' | 'write', never, infer Result> ? Awaited<Result> : never

export type Door = Record<string, Entry<'read' | 'write', never[], unknown>>

export interface LongWork {
  env: AppEnv
  progress: ServiceContext['progress']
}

type Service<Context, Args extends unknown[], Result> = (context: Context, ...args: Args) => Result

function entries<Kind extends 'read' | 'write'>(kind: Kind) {
  /** The service of a signed-in officer. */
  const signedIn = <Args extends unknown[], Result>(
    service: Service<ServiceContext, Args, Result>,
  ): Entry<Kind, Args, Result> => ({ kind, open: false, service })

  /** A service that also runs while nobody is signed in; it gets the whole environment. */
  const open = <Args extends unknown[], Result>(
    service: Service<AppEnv, Args, Result>,
  ): Entry<Kind, Args, Result> => ({ kind, open: true, service })

  /** An open service that tells its progress. */
  const long = <Args extends unknown[], Result>(
    service: Service<LongWork, Args, Result>,
  ): Entry<Kind, Args, Result> => ({ kind, open: true, long: true, service })

  return Object.assign(signedIn, { open, long })
}

/** A question: screens show its answer and ask again when data changed. */
export const read = entries('read')

/** An action. */
export const write = entries('write')
