/** Why a call of the VelmoLink service came to nothing. */
export type ServiceFailure = {
  ok: false
  /** A sentence for the user, or the service's own code for why it refused. */
  error: string
  /** The service's own sentence. */
  message?: string
  /** The HTTP status of the refusal. */
  status?: number
  /** The service was not reached. */
  transport?: true
  /** There is no way to the service just now, so that nothing that needs it can work. */
  offline?: true
  /** Nobody was asked: the account's key is in a keyring that has yet to be unlocked. */
  locked?: true
}

/** What everything answers that takes an account, where there is none. */
export const NOT_SIGNED_IN = { ok: false, error: 'Not signed in.' } as const
