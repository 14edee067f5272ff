/*
 * Signs users up and in, refreshes their tokens, and reads and changes their accounts, all against
 * the shared `users`. The sign-in routes and `update` end in `sessionOf`, which issues an ID token
 * and remembers a refresh token; the token route later trades that refresh token for a new ID
 * token. A sign-in through the site starts with `returnLink`, whose custom token the client brings
 * back. Messages that would be mailed are only noted in `mails`.
 */
import { randomUUID } from 'node:crypto'
import type { StandInServer } from '../frame/server'
import type { User, Users } from '../users'

interface Body extends Partial<Pick<User, 'email' | 'password' | 'displayName'>> {
  idToken?: string
  token?: string
  requestType?: 'VERIFY_EMAIL' | 'PASSWORD_RESET'
}

/**
 * Errors here are nested under `error.message`, unlike the `{ status: reason }` that a thrown
 * `Refusal` gives, so handlers return this instead of calling `refuse`.
 */
const refusal = (message: string) => Response.json({ error: { message } }, { status: 400 })

/** The REST side of Firebase Authentication, as its SDK reaches an emulator. */
export class IdentityService {
  readonly mails: { type: Body['requestType']; to: string }[] = []
  private readonly refreshTokens = new Map<string, User>()
  private readonly customTokens = new Map<string, User>()

  constructor(
    private readonly server: StandInServer,
    private readonly users: Users,
  ) {
    this.routeSignIn()
    this.routeAccount()
    server.route('POST', '/securetoken.googleapis.com/v1/token', async (request) => {
      // The body of this request is a form, not JSON. An absent field becomes the text "null",
      // which is not a known token and is refused like an expired one.
      const token = String((await request.form()).get('refresh_token'))
      const user = this.refreshTokens.get(token)
      // The map still holds the user object after the user has been removed from `users`, hence
      // the second test.
      if (!user || !users.all.has(user.uid)) return refusal('TOKEN_EXPIRED')
      // The refresh token is handed back unchanged and remains valid; the ID token alone is new.
      return { access_token: users.issueToken(user), refresh_token: token, expires_in: '3600' }
    })
  }

  /** The link with which the product's site sends the browser back after a sign-in. */
  returnLink(redirect: string, user: User): string {
    const customToken = randomUUID()
    this.customTokens.set(customToken, user)
    return `${redirect}?${new URLSearchParams({ customToken, email: user.email })}`
  }

  /** As after a change of the password on another device. */
  endSessions(): void {
    // Both steps are needed: with its refresh token left in place, a client could simply fetch a
    // new ID token after the old one was revoked.
    this.refreshTokens.clear()
    this.users.revokeTokens()
  }

  private route(name: string, handler: (body: Body) => unknown): void {
    const path = `/identitytoolkit.googleapis.com/v1/accounts:${name}`
    this.server.route('POST', path, (request) => handler(request.json()))
  }

  /**
   * For calls that carry an ID token. The handler runs only if the token leads to a user.
   */
  private routeUser(name: string, handler: (user: User, body: Body) => unknown): void {
    this.route(name, (body) => {
      const user = this.users.ofToken(body.idToken)
      return user ? handler(user, body) : refusal('TOKEN_EXPIRED')
    })
  }

  private withEmail(email = ''): User | undefined {
    // Only the argument is put in lower case, so a stored address has to be in lower case to be
    // found.
    return [...this.users.all.values()].find((user) => user.email === email.toLowerCase())
  }

  /**
   * Adds a refresh token without touching earlier ones, so a user can have several sessions at
   * once.
   */
  private sessionOf(user: User) {
    const refreshToken = randomUUID()
    this.refreshTokens.set(refreshToken, user)
    const idToken = this.users.issueToken(user)
    return { localId: user.uid, idToken, refreshToken, expiresIn: '3600' }
  }

  private routeSignIn(): void {
    this.route('signUp', ({ email = '', password }) => {
      if (this.withEmail(email)) return refusal('EMAIL_EXISTS')
      const fields = { email: email.toLowerCase(), password, emailVerified: false }
      return this.sessionOf(this.users.add(fields))
    })
    this.route('signInWithPassword', ({ email, password }) => {
      const user = this.withEmail(email)
      const isCorrect = user && user.password === password
      // An unknown address and a wrong password get the same answer.
      return isCorrect ? this.sessionOf(user) : refusal('INVALID_LOGIN_CREDENTIALS')
    })
    this.route('signInWithCustomToken', ({ token = '' }) => {
      const user = this.customTokens.get(token)
      return user ? this.sessionOf(user) : refusal('INVALID_CUSTOM_TOKEN')
    })
    this.route('sendOobCode', ({ requestType, idToken, email }) => {
      // A given address wins over the token's user and is not checked against the accounts, so an
      // unknown one is noted and confirmed too.
      const to = email ?? this.users.ofToken(idToken)?.email
      if (!to) return refusal('TOKEN_EXPIRED')
      this.mails.push({ type: requestType, to })
      return { email: to }
    })
  }

  private routeAccount(): void {
    this.routeUser('lookup', ({ uid, email, emailVerified, displayName, photoURL }) => {
      const profile = { email, displayName, photoUrl: photoURL }
      const providerUserInfo = [{ ...profile, providerId: 'password', rawId: email }]
      return { users: [{ ...profile, localId: uid, emailVerified, providerUserInfo }] }
    })
    this.routeUser('update', (user, { email, password, displayName }) => {
      // An absent field keeps its old value, while an empty string replaces it.
      user.email = email ?? user.email
      user.password = password ?? user.password
      user.displayName = displayName ?? user.displayName
      return { ...this.sessionOf(user), displayName: user.displayName, photoUrl: user.photoURL }
    })
  }
}
