import { z } from 'zod'

/** Who is signed in to the VelmoLink service, as the pages show it. */
export type AuthState = SignedIn | SignedOut

type SignedIn = {
  signedIn: true
  email: string
  /** In US dollars. Null when the service named none. */
  balanceUsd: number | null
  emailVerified: boolean
  /** Every sign-in sets this back, so that the agent begins by asking before it acts. */
  autonomousMode?: false
}
type SignedOut = {
  signedIn: false
  email: ''
  /** Ending a sign-in sets this back too. */
  autonomousMode?: false
}

/** The account as the service describes it. A value of another type counts as missing. */
export const VelmoUserSchema = z.object({
  user_email: z.string().regex(/\S/).optional().catch(undefined),
  user_email_verified: z.boolean().optional().catch(undefined),
  user_credit_balance_usd: z.number().optional().catch(undefined),
})
export type VelmoUser = z.infer<typeof VelmoUserSchema>
