/** Who is signed in to the VelmoLink service, as the pages show it. */
export type AuthState = SignedIn | SignedOut

type SignedIn = {
  signedIn: true
  email: string
  /** In US dollars. Null when the service named none. */
  balanceUsd: number | null
  emailVerified: boolean
  /** With a sign-in, which always begins with asking before acting. */
  autonomousMode?: false
}
type SignedOut = {
  signedIn: false
  email: ''
  /** Unless nobody was signed in to begin with. */
  autonomousMode?: false
}

/** The account as the service describes it. */
export type VelmoUser = {
  user_email?: string
  user_email_verified?: boolean
  user_credit_balance_usd?: number
}
