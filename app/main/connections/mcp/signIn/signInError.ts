type Flags = {
  /** The user has declined or cancelled it. */
  cancelled?: boolean
  /** Nobody has finished it. The user has gone on to something else. */
  abandoned?: boolean
  /** The sign-in has ended, and only the user can begin another. */
  signedOut?: boolean
  /** Another attempt may work later. */
  transient?: boolean
}
/** Why a sign-in to an MCP server failed: a phrase that the user is shown. */
export type SignInError = Error & Flags & { kind: 'oauth' }

export const signInError = (message: string, flags: Flags = {}): SignInError =>
  Object.assign(new Error(message), { kind: 'oauth' as const, ...flags })
