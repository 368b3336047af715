import { z } from 'zod'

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

/** The account as the service describes it. What is missing or of another kind, it did not say. */
export const VelmoUserSchema = z.object({
  user_email: z.string().regex(/\S/).optional().catch(undefined),
  user_email_verified: z.boolean().optional().catch(undefined),
  user_credit_balance_usd: z.number().optional().catch(undefined),
})
export type VelmoUser = z.infer<typeof VelmoUserSchema>
