/*
 * Publishes the owner account's service functions to the pages, queries under `read` and
 * everything that changes something under `write`. Each entry is wrapped by the same role check,
 * so a call first proves that the current user is the owner and only then reaches the service with
 * its arguments unchanged.
 */
import { read, write } from '../../app/door'
import { type AppEnv, requireServiceContext } from '../../app/environment'
import { newForbiddenError } from '../../shared/errors'
import {
  changeEmail,
  changePassword,
  forgotPassword,
  loadAccount,
  refreshAccount,
  register,
  resendConfirmation,
  signIn,
  signOut,
  signOutEverywhere,
  suggestRegistration,
} from './service'

/**
 * The environment comes first and the caller's arguments follow as a tuple, so wrapping a function
 * keeps its argument types.
 */
type Service<Args extends unknown[], Result> = (env: AppEnv, ...args: Args) => Result

/** The account belongs to whoever owns the group. */
function forOwner<Args extends unknown[], Result>(service: Service<Args, Result>): Service<Args, Result> {
  return (env, ...args) => {
    // Read at each call rather than once at wrapping, and before the service starts: a refused
    // `signIn` sends nothing to the server.
    if (requireServiceContext(env).user.systemRole !== 'OWNER') throw newForbiddenError()
    return service(env, ...args)
  }
}

/** The owner's account at the maker's server. */
export const ownerAccount = {
  account: read.open(forOwner(loadAccount)),
  suggestedRegistration: read.open(forOwner(suggestRegistration)),
  signIn: write.open(forOwner(signIn)),
  register: write.open(forOwner(register)),
  forgotPassword: write.open(forOwner(forgotPassword)),
  refresh: write.open(forOwner(refreshAccount)),
  resendConfirmation: write.open(forOwner(resendConfirmation)),
  changeEmail: write.open(forOwner(changeEmail)),
  changePassword: write.open(forOwner(changePassword)),
  signOut: write.open(forOwner(signOut)),
  signOutEverywhere: write.open(forOwner(signOutEverywhere)),
}
