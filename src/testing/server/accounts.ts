/*
 * Plays the account API in memory. Handlers stand under short names and become full routes at the
 * end, where each body is also recorded. Registering or signing in puts a random token into
 * `sessions`, through which `accountOf` finds the account again. `known` and `sessions` hold the
 * same account objects, so a change made through one shows in the other.
 */
import { randomUUID } from 'node:crypto'
import { type Call, type Json, Refusal, type Routes } from './routes'

interface Account {
  id: number
  name: string
  phone: string
  email: string | null
  emailConfirmed: boolean
  password: string
}

/** The owners' accounts. No e-mail is sent: a test confirms an address by changing its account. */
export function accounts() {
  const known: Account[] = []
  // The key may be undefined so that a call without a token can be looked up too; `signIn` stores
  // only strings.
  const sessions = new Map<string | undefined, Account>()
  /** The bodies of all calls, in their order. */
  const bodies: Json[] = []

  const shown = ({ password, ...account }: Account) => account
  const tokenOf = ({ headers }: Call) => headers.get('authorization')?.replace('Bearer ', '')
  // Makes spellings of one number comparable: '+62 812-3456' becomes '628123456' and then
  // '08123456'.
  const digitsOf = (phone: unknown) => String(phone).replace(/\D/g, '').replace(/^62/, '0')

  function accountOf(call: Call): Account {
    const account = sessions.get(tokenOf(call))
    if (!account) throw new Refusal(401, 'UNAUTHENTICATED', 'Silakan masuk lagi.')
    return account
  }

  // A missing account and a wrong password get the same refusal, so the caller can't tell them
  // apart.
  function withPassword(account: Account | undefined, password: unknown, code = 'BAD_PASSWORD'): Account {
    if (!account || account.password !== password) throw new Refusal(401, code, 'Akun atau kata sandi salah.')
    return account
  }

  function signIn(account: Account) {
    const token = randomUUID()
    sessions.set(token, account)
    return { token, expiresAt: null, account: shown(account) }
  }

  const calls: Record<string, (call: Call) => unknown> = {
    'POST register': ({ body: { name, phone, email, password } }) => {
      const account = { id: known.length + 1, name, phone, email, password, emailConfirmed: false } as Account
      known.push(account)
      return signIn(account)
    },
    'POST login': ({ body: { login, phone, password } }) => {
      // A phone in the body takes precedence over `login`. An account without an e-mail gives
      // undefined, which equals no string.
      const isMeant = (account: Account) =>
        phone
          ? digitsOf(account.phone) === digitsOf(phone)
          : account.email?.toLowerCase() === String(login).toLowerCase()
      return signIn(withPassword(known.find(isMeant), password, 'BAD_LOGIN'))
    },
    'POST forgot': () => ({ message: null }),
    'GET me': call => shown(accountOf(call)),
    'POST resend-confirmation': call => ({ emailSent: accountOf(call).email !== null }),
    'POST email': call => {
      // A new address has to be confirmed afresh, even if the old one was.
      Object.assign(withPassword(accountOf(call), call.body.password), {
        email: call.body.email,
        emailConfirmed: false,
      })
      return { emailSent: true }
    },
    'POST password': call => {
      // `withPassword` answers the stored account itself, so the assignment changes it; its
      // sessions stay valid.
      withPassword(accountOf(call), call.body.currentPassword).password = String(call.body.newPassword)
      return {}
    },
    'POST logout': call => ({ signedOut: sessions.delete(tokenOf(call)) }),
    'POST logout-all': call => {
      const account = accountOf(call)
      // Compares the holder and not the token, so the caller's own session ends as well. A Map
      // allows deleting while it is walked.
      for (const [token, holder] of sessions) if (holder === account) sessions.delete(token)
      return {}
    },
  }

  // 'POST login' becomes 'POST /api/v1/accounts/auth/login', as `replace` swaps only the first
  // space.
  const routes: Routes = Object.fromEntries(
    Object.entries(calls).map(([name, serve]) => [
      name.replace(' ', ' /api/v1/accounts/auth/'),
      (call: Call) => {
        // Recorded before serving, so that refused calls are listed too.
        bodies.push(call.body)
        return serve(call)
      },
    ]),
  )

  return { routes, known, sessions, bodies }
}
