export interface Account {
  id: string
  /** What the user types on the sign-in page. */
  loginName: string
  passwordHash: string
  displayName: string
  avatarUrl: string
  isVip: boolean
  role: 'user' | 'admin'
}

export interface Session {
  /** The value of the session cookie. */
  id: string
  accountId: string
  createdAt: string
}

/** A single-use token that transfers a web sign-in to the desktop client. */
export interface SignInToken {
  id: string
  accountId: string
  expiresAt: number
}

/** The account as the service's clients see it. */
export function publicAccount(account: Account) {
  return {
    id: account.id,
    display_name: account.displayName,
    avatar_url: account.avatarUrl,
    is_vip: account.isVip,
    role: account.role,
  }
}
