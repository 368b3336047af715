import { apiFailureOf } from '../modelAccess/modelErrors'

type AccountCondition = 'velmo_no_credits' | 'velmo_signed_out' | 'velmo_unverified'

const CONDITIONS: Partial<Record<number, AccountCondition>> = {
  402: 'velmo_no_credits',
  401: 'velmo_signed_out',
  // The service asks no model for an account whose e-mail is yet to be confirmed.
  403: 'velmo_unverified',
}

/** Why a run with the hosted models has ended, where that is about the account. */
export const velmoRunErrorCode = (error: unknown) =>
  CONDITIONS[apiFailureOf(error).status ?? 0] ?? null
