import { randomUUID } from 'node:crypto'
import { refuse, type Received } from './frame/exchange'

const TOKEN_LIFE_S = 3600

export interface User {
  uid: string
  email: string
  password: string
  displayName: string | null
  photoURL: string | null
  emailVerified: boolean
}

/** Who has an account, and which identity tokens are valid. */
export class Users {
  readonly all = new Map<string, User>()
  private readonly tokens = new Map<string, User>()

  add(fields: Partial<User> = {}): User {
    const number = this.all.size + 1
    const user = {
      uid: `user${number}`,
      email: `writer${number}@example.com`,
      password: 'correct horse',
      displayName: null,
      photoURL: null,
      emailVerified: true,
      ...fields,
    }
    this.all.set(user.uid, user)
    return user
  }

  /** An unsigned JWT, since the identity SDK reads its claims. */
  issueToken(user: User): string {
    const iat = Math.floor(Date.now() / 1000)
    const claims = { sub: user.uid, user_id: user.uid, iat, exp: iat + TOKEN_LIFE_S }
    const parts = [{ alg: 'none' }, { ...claims, jti: randomUUID() }].map((part) =>
      Buffer.from(JSON.stringify(part)).toString('base64url'),
    )
    const token = `${parts.join('.')}.`
    this.tokens.set(token, user)
    return token
  }

  revokeTokens(): void {
    this.tokens.clear()
  }

  ofToken(token: string | undefined): User | undefined {
    return this.tokens.get(token ?? '')
  }

  /** The user whose token the request bears; refuses any other request. */
  authorise(request: Received): User {
    return this.ofToken(request.bearer) ?? refuse('unauthorized', 401)
  }
}
