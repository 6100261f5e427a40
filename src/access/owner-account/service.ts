import type { AppEnv, OwnerSession } from '../../app/environment'
import { serverToken } from '../../core/api-client'
import { queryOne } from '../../core/database'
import { businessName } from '../../group/business-profile'
import { emailPattern } from '../../shared/email'
import { AppError } from '../../shared/errors'
import { AppIdentity } from '../../shared/identity'
import { normalizePhoneIntl, whatsAppChatUri } from '../../shared/phones'
import { invalidPhoneMessage } from '../staff-fields'
import {
  applyAccountReply,
  changeOwnerEmail,
  changeOwnerPassword,
  fetchOwnerAccount,
  ownerForgotPassword,
  ownerLogin,
  ownerLogout,
  ownerLogoutAll,
  ownerRegister,
  type Registration,
  resendOwnerConfirmation,
} from './client'
import { type Json, saveOwnerSession } from './session'

/** The account on this phone, or nothing; its token stays in the worker. */
export function loadAccount({ db, ownerSession }: AppEnv) {
  if (!ownerSession) return undefined
  const { name, phoneMasked, email, emailConfirmed } = ownerSession
  const help = `Halo, saya ${name} pemilik ${businessName(db)}. E-mail konfirmasi Akun Lumeka belum masuk ke ${email ?? '-'}. No. HP ${phoneMasked}.`
  const { supportWhatsApp } = AppIdentity.current
  const helpLink = supportWhatsApp && whatsAppChatUri(supportWhatsApp, help)
  return { name, phoneMasked, email, emailConfirmed, helpLink }
}

/** What the registration form starts with. */
export function suggestRegistration({ db, session }: AppEnv): { name: string; phone: string } {
  const owner = queryOne<{ name: string; phone: string | null }>(
    db,
    "SELECT u.name, u.phone FROM users u JOIN roles r ON r.id = u.role_id WHERE r.system_role = 'OWNER' AND u.deleted_at IS NULL ORDER BY u.created_at LIMIT 1",
  )
  const group = queryOne<{ phone: string | null }>(db, 'SELECT phone FROM business_profile LIMIT 1')
  const phone = normalizePhoneIntl(owner?.phone) ?? normalizePhoneIntl(group?.phone) ?? ''
  return { name: owner?.name ?? session?.name ?? '', phone: phone.replace('+62', '0') }
}

export async function signIn(env: AppEnv, login: string, password: string) {
  if (login.trim() === '' || password === '') throw invalid('Isi no. HP atau e-mail, lalu kata sandi.')
  return enter(env, await ownerLogin(env.apiAccess, login.trim(), password))
}

export async function register(env: AppEnv, form: Registration) {
  const [name, phone, email] = [form.name.trim(), form.phone.trim(), form.email.trim()]
  if (name.length < 2) throw invalid('Isi nama pemilik.')
  if (!normalizePhoneIntl(phone)) throw invalid(`${invalidPhoneMessage}.`)
  if (!emailPattern.test(email)) throw invalid('Alamat e-mail tidak valid.')
  if (form.password.length < 8) throw invalid('Kata sandi minimal 8 huruf.')
  if (!form.acceptTerms) throw invalid('Centang persetujuan syarat layanan dan kebijakan privasi.')
  return enter(env, await ownerRegister(env.apiAccess, { ...form, name, phone, email }))
}

const invalid = (message: string) => new AppError('VALIDATION', message)

/** What comes next depends on whether the address is confirmed, and what to say on whether the group is online. */
async function enter(env: AppEnv, session: OwnerSession) {
  await saveOwnerSession(env, session)
  return { emailConfirmed: session.emailConfirmed, isOnline: serverToken(env.apiAccess) !== undefined }
}

/** Answers what to tell the person, which never gives away whether the account exists. */
export const forgotPassword = async (env: AppEnv, login: string): Promise<string> =>
  (await ownerForgotPassword(env.apiAccess, login.trim())) ??
  'Bila akun ini punya e-mail yang sudah dikonfirmasi, tautan untuk membuat kata sandi baru sudah dikirim ke e-mail itu.'

/** Fetches the account anew; answers whether its e-mail address is confirmed. */
export const refreshAccount = (env: AppEnv): Promise<boolean> =>
  withOwnerToken(env, async token => {
    await updateSession(env, token, await fetchOwnerAccount(env.apiAccess, token))
    return env.ownerSession?.emailConfirmed ?? false
  })

/** Answers whether the e-mail was sent, as does the change of address. */
export const resendConfirmation = (env: AppEnv): Promise<boolean> =>
  withOwnerToken(env, token => resendOwnerConfirmation(env.apiAccess, token))

export const changeEmail = (env: AppEnv, typed: string, password: string): Promise<boolean> =>
  withOwnerToken(env, async token => {
    const email = typed.trim()
    const wasSent = await changeOwnerEmail(env.apiAccess, token, { password, email })
    await updateSession(env, token, { email: email.toLowerCase(), emailConfirmed: false })
    return wasSent
  })

/** The server signs the other devices out and keeps this one. */
export const changePassword = (env: AppEnv, currentPassword: string, newPassword: string): Promise<void> =>
  withOwnerToken(env, async token => {
    await changeOwnerPassword(env.apiAccess, token, { currentPassword, newPassword })
  })

/** Works without a network too: this phone forgets the account in any case. */
export async function signOut(env: AppEnv): Promise<void> {
  if (env.ownerSession) {
    await ownerLogout(env.apiAccess, env.ownerSession.token).catch(error => {
      if (!(error instanceof AppError)) throw error
    })
  }
  await saveOwnerSession(env, undefined)
}

export const signOutEverywhere = (env: AppEnv): Promise<void> =>
  withOwnerToken(env, async token => {
    await ownerLogoutAll(env.apiAccess, token)
    await saveOwnerSession(env, undefined)
  })

/** Signs this phone out when the server no longer takes its token. */
async function withOwnerToken<R>(env: AppEnv, action: (token: string) => Promise<R>): Promise<R> {
  if (!env.ownerSession) throw new AppError('NO_ACCOUNT', 'Masuk ke Akun pemilik dulu.')
  const { token } = env.ownerSession
  try {
    return await action(token)
  } catch (error) {
    const isRefused = error instanceof AppError && error.code === 'UNAUTHENTICATED'
    if (isRefused && env.ownerSession?.token === token) await saveOwnerSession(env, undefined)
    throw error
  }
}

/** An answer that comes after the person signed out must not sign them in again. */
async function updateSession(env: AppEnv, token: string, reply: Json): Promise<void> {
  if (env.ownerSession?.token === token)
    await saveOwnerSession(env, applyAccountReply(env.ownerSession, reply))
}
