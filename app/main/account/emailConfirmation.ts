import { z } from 'zod'
import { latinDigits } from '../../shared/latinDigits'
import { VelmoUserSchema } from '../../shared/records/account'
import type { ServiceFailure } from '../../shared/records/serviceFailure'
import type { AccountChanges } from './accountChanges'
import type { AccountState } from './accountState'
import { isAnswerLost } from './lostAnswers'
import { type CallApi, failed } from './serviceCall'
import type { SignedInAccount } from './signedInAccount'
import type { WelcomePage } from './welcomePage'

/** The service may leave out both, and has confirmed the address all the same. */
const ConfirmedSchema = z
  .object({
    welcome_url: z.string().optional().catch(undefined),
    user: VelmoUserSchema.optional().catch(undefined),
  })
  .catch({})

const VERIFY_ROUTE = '/api/auth/verify-email'

type Dependencies = {
  callApi: CallApi
  changes: Pick<AccountChanges, 'asOfNow'>
  state: Pick<AccountState, 'noteConfirmed'>
  welcomePage: WelcomePage
  refreshAccount: SignedInAccount['refreshAccount']
}

/** Confirms with a code that the e-mail address of an account is its user's own. */
export const createEmailConfirmation = ({
  callApi,
  changes,
  state,
  welcomePage,
  refreshAccount,
}: Dependencies) => {
  const isConfirmed = async () => {
    const answer = await refreshAccount()
    return answer.ok && answer.user.user_email_verified !== false
  }

  return {
    verifyEmail: async (code: string) => {
      const change = changes.asOfNow()
      const answer = await callApi('POST', VERIFY_ROUTE, { code: latinDigits(code) })
      if (!answer.ok) {
        // The address may be confirmed already: on another computer, or by this code, whose first answer was lost.
        if (!isAnswerLost(answer) && (await isConfirmed())) return { ok: true } as const
        return inWords(answer, (status) => {
          if (status === 400) return "That code isn't right. Check the email and try again."
          if (status === 429) return 'Too many tries. Wait a few minutes, then try again.'
          return `Couldn't check the code (${status}).`
        })
      }
      const { welcome_url, user } = ConfirmedSchema.parse(answer.json)
      welcomePage.open(welcome_url, user?.user_email)
      const { ok } = await refreshAccount()
      // The page is unlocked even if the service cannot tell the rest of the account just now.
      if (!ok) await change(async () => state.noteConfirmed())
      return { ok: true } as const
    },
    resendVerification: async () => {
      const answer = await callApi('POST', `${VERIFY_ROUTE}/resend`, {})
      if (answer.ok) return { ok: true } as const
      return inWords(answer, (status) =>
        status === 429
          ? 'We sent a code a moment ago. You can ask for another in a minute.'
          : `Couldn't send the email (${status}).`,
      )
    },
  }
}

const inWords = (
  { status, transport, error }: ServiceFailure,
  sentenceFor: (status: number) => string,
) => {
  if (status) return failed(sentenceFor(status))
  return failed(transport ? error : 'Sign in first.')
}
