/*
 * Talks to the server's account endpoints: signing in, registering, passwords, e-mail and signing
 * out. Every request goes through `call`, which sets the path and rewords the error for an
 * unreachable server. Login and registration turn the reply into an `OwnerSession`; the other
 * functions pass on the reply or a single field of it. Nothing is stored here, so keeping or
 * dropping the session is up to the caller.
 */
import type { OwnerSession } from '../../app/environment'
import { type ApiAccess, callApi, serverToken } from '../../core/api-client'
import { AppError } from '../../shared/errors'
import { type Json, maskPhone, textOf, textOrNull } from './session'

/*
 * What the maker's server can do for an owner's account. Calls with a token speak for whoever it was given to.
 */

async function call(access: ApiAccess, method: 'GET' | 'POST', path: string, body?: Json, token?: string) {
  const { client, baseAddress } = access
  try {
    // The `await` is needed: a bare `return` would let a rejected promise leave the `try` without
    // reaching the `catch`.
    return await callApi(client, baseAddress, method, `/api/v1/accounts/auth/${path}`, { body, token })
  } catch (error) {
    // Other errors, such as a refusal by the server, go on to the caller unchanged.
    if (!(error instanceof AppError && error.code === 'SERVER_UNREACHABLE')) throw error
    // Keeps the code, so callers can still recognise the case, and replaces just the text.
    throw new AppError(error.code, 'Butuh internet untuk masuk. Pekerjaan harian tetap bisa dikerjakan.')
  }
}

export interface Registration {
  name: string
  phone: string
  email: string
  password: string
  acceptTerms: boolean
}

export async function ownerLogin(access: ApiAccess, login: string, password: string): Promise<OwnerSession> {
  // A login such as `0812` is sent both as `login` and as `phone`; one with an at sign goes as
  // `login` alone.
  const reply = await call(access, 'POST', 'login', {
    ...loginFields(login),
    password,
    ...deviceFields(access),
  })
  return sessionFromAuthReply(reply)
}

/** The device's own token ties the new account to the group that this phone shares. */
export async function ownerRegister(access: ApiAccess, registration: Registration): Promise<OwnerSession> {
  const { name, phone, email, password, acceptTerms } = registration
  // The device's token travels in the body, not as the call's own token, since the owner has none
  // yet.
  const reply = await call(access, 'POST', 'register', {
    name,
    phone,
    email,
    password,
    acceptTerms,
    ...deviceFields(access),
    deviceToken: serverToken(access),
  })
  return sessionFromAuthReply(reply)
}

/**
 * Answers the server's message for showing, or null when there is none.
 */
export const ownerForgotPassword = async (access: ApiAccess, login: string): Promise<string | null> =>
  textOrNull((await call(access, 'POST', 'forgot', loginFields(login))).message)

/**
 * Returns the bare reply; `applyAccountReply` can lay it over an existing session.
 */
export const fetchOwnerAccount = (access: ApiAccess, token: string): Promise<Json> =>
  call(access, 'GET', 'me', undefined, token)

/** Whether the e-mail was sent. */
export const resendOwnerConfirmation = async (access: ApiAccess, token: string): Promise<boolean> =>
  (await call(access, 'POST', 'resend-confirmation', {}, token)).emailSent === true

/** Whether the link went to the new address. */
export const changeOwnerEmail = async (
  access: ApiAccess,
  token: string,
  change: { password: string; email: string },
): Promise<boolean> => (await call(access, 'POST', 'email', change, token)).emailSent === true

export const changeOwnerPassword = (
  access: ApiAccess,
  token: string,
  change: { currentPassword: string; newPassword: string },
): Promise<Json> => call(access, 'POST', 'password', change, token)

/**
 * Ends the session on the server; the one held by the phone is not touched here.
 */
export const ownerLogout = (access: ApiAccess, token: string): Promise<Json> =>
  call(access, 'POST', 'logout', {}, token)

export const ownerLogoutAll = (access: ApiAccess, token: string): Promise<Json> =>
  call(access, 'POST', 'logout-all', {}, token)

/** The account as the server now has it, over what the phone knew. */
export const applyAccountReply = (session: OwnerSession, reply: Json): OwnerSession => ({
  ...session,
  accountId: textOf(reply.id, session.accountId),
  name: textOf(reply.name, session.name),
  phoneMasked: typeof reply.phone === 'string' ? maskPhone(reply.phone) : session.phoneMasked,
  email: 'email' in reply ? textOrNull(reply.email) : session.email,
  emailConfirmed: reply.emailConfirmed === true,
})

function sessionFromAuthReply({ token, expiresAt, account }: Json): OwnerSession {
  // A reply without a usable token can't become a session, so it fails here rather than at a later
  // call.
  if (typeof token !== 'string' || token === '') throw new Error('jawaban server tanpa token')
  // Starting values for a new session: `applyAccountReply` keeps what the session had wherever the
  // reply lacks a field, and here there is nothing earlier to keep.
  const nobody = { accountId: '', name: '', phoneMasked: '', email: null, emailConfirmed: false }
  // A missing account counts as an empty reply, which leaves the starting values and an
  // unconfirmed e-mail beside the token.
  return applyAccountReply({ ...nobody, token, expiresAt: textOrNull(expiresAt) }, (account ?? {}) as Json)
}

/** A login without an at sign is a phone number. */
const loginFields = (login: string) => (login.includes('@') ? { login } : { login, phone: login })

/**
 * Sent with login and registration alike, so that both describe the phone in the same way.
 */
const deviceFields = ({ app, deviceIdentity }: ApiAccess) => ({
  client: 'APP',
  deviceName: deviceIdentity.model,
  app,
})
