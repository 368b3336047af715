import { asRecord, isRecord } from '../../shared/isRecord'
import { isOffline, isUntrusted, unreachable } from '../platform/netError'

/** Why a model request failed. An error without a kind is a fault of this program. */
export type ModelError = Error & ({ kind: 'config' | 'stopped' } | TransportFailure | ApiFailure)
type TransportFailure = {
  kind: 'transport'
  isUntrusted?: true
  isOffline?: true
  isTimedOut?: true
}
type ApiFailure = {
  kind: 'api'
  status: number
  /** The provider's own word for what went wrong. */
  code: string | null
  /** The model has replied, but left its reply empty or broke it off. The next one may well be whole. */
  isReplyLost?: boolean
  /** What the model said in place of an answer. It may repeat what the user wrote, so it belongs in no log. */
  refusal?: string | null
}
type Refusal = { providerLabel: string; status: number; text: string; code: string | null }

/** Why a model did not finish its reply. */
export type UnfinishedReason = {
  /** The provider's own word for it. */
  code: string
} & Pick<ApiFailure, 'refusal'>
const REFUSED = ['refusal', 'content_filter']
export const hasRefused = (reason: UnfinishedReason | null) => REFUSED.includes(reason?.code ?? '')

export const isModelError = (error: unknown): error is ModelError =>
  isRecord(error) && 'kind' in error

/** The user has ended the run, or this part of it. */
export const isStop = (error: unknown) => isModelError(error) && error.kind === 'stopped'

/** Nothing can be sent with these settings. */
export const configError = (message: string): ModelError =>
  Object.assign(new Error(message), { kind: 'config' as const })

/** No request is sent before the user has put their settings right. */
export const isMisconfigured = (error: unknown): error is ModelError =>
  isModelError(error) && error.kind === 'config'

/** No answer, or only a page from something in between that is not the provider. */
export const transportError = (providerLabel: string, cause?: unknown): ModelError =>
  Object.assign(new Error(unreachable(providerLabel)), {
    kind: 'transport' as const,
    ...(isUntrusted(cause) && { isUntrusted: true as const }),
    ...(isOffline(cause) && { isOffline: true as const }),
    ...(asRecord(cause).name === 'TimeoutError' && { isTimedOut: true as const }),
  })

const isUnreached = (error: unknown): error is Error & TransportFailure =>
  isModelError(error) && error.kind === 'transport'

/** Nobody could be connected to, so that no other model can be reached either. */
export const isUnconnected = (error: unknown) => isUnreached(error) && error.isOffline === true

/** The service was given its whole time, and has not answered. */
export const isTimedOut = (error: unknown) => isUnreached(error) && error.isTimedOut === true

export const stoppedError = (): ModelError =>
  Object.assign(new Error('Stopped'), { kind: 'stopped' as const })

export const apiError = ({ providerLabel, status, text, code }: Refusal): ModelError =>
  Object.assign(new Error(`${providerLabel} error (${status}): ${text}`), {
    kind: 'api' as const,
    status,
    code,
  })

/** The error of a reply that broke off, or in which the model refused to answer. */
export const unfinishedError = ({ code, refusal }: UnfinishedReason): ModelError => {
  const isReplyLost = !REFUSED.includes(code)
  const advice = isReplyLost
    ? 'The answer was cut off before its end. Try again, or ask for less at once.'
    : 'The model refused to answer this. Try to put it another way.'
  return Object.assign(new Error(advice), { ...REPLIED, code, isReplyLost, refusal })
}

/** The error of a reply that says nothing. */
export const emptyError = (message: string): ModelError =>
  Object.assign(new Error(message), { ...REPLIED, code: null, isReplyLost: true })
const REPLIED = { kind: 'api', status: 200 } as const

/** What is known of an error that a service has answered. Any other error has none of these fields. */
export const apiFailureOf = (error: unknown): Partial<Error & ApiFailure> =>
  isModelError(error) && error.kind === 'api' ? error : {}

export const isReplyLost = (error: unknown) => apiFailureOf(error).isReplyLost === true

/** The reply was too long. One that came empty has no such reason. */
export const isReplyCutOff = (error: unknown) =>
  isReplyLost(error) && apiFailureOf(error).code !== null

/** A refusal of this one request, such as by a filter that mistook a message. The next may well be answered. */
export const isRefusal = (error: unknown) => {
  const { status, code } = apiFailureOf(error)
  return status === 400 || REFUSED.includes(code ?? '')
}

/** Whether the same request may well be answered a little later. */
export const passesByItself = (error: unknown) =>
  isUnreached(error) || (isRetryableStatus(apiFailureOf(error).status) && !isPaymentDue(error))
export const isRetryableStatus = (status = 0) =>
  [408, 409, 429].includes(status) || (status >= 500 && status <= 599)

/** There is no such model for this key. A key that is only for some models is refused the others with status 403. */
export const isModelMissing = (error: unknown) => {
  const { status, code } = apiFailureOf(error)
  return status === 404 || code === 'model_not_found'
}

/** The model, or the way to it, is out of order. Another one of the same service may still answer. */
export const isOutage = (error: unknown) =>
  isUnreached(error) || (apiFailureOf(error).status ?? 0) >= 500

/** The hosted service's account has no credits left. The same from a provider of the user's own is just an error. */
export const isOutOfCredits = (error: unknown, { provider }: { provider: string }) =>
  provider === 'velmolink' && isUnpaid(error)
export const isUnpaid = (error: unknown) => apiFailureOf(error).status === 402

/** The provider wants to be paid first. OpenAI says so with the status for somebody who asks too often. */
export const isPaymentDue = (error: unknown) =>
  isUnpaid(error) || PAYMENT_CODES.includes(apiFailureOf(error).code ?? '')
const PAYMENT_CODES = ['insufficient_quota', 'billing_not_active']

/** The provider no longer knows the conversation, or does not take what comes next in it. */
export const isConversationLost = (error: unknown): error is Error & ApiFailure =>
  isModelError(error) && error.kind === 'api' && [400, 404].includes(error.status)

export const conversationLostError = (message: string): ModelError =>
  Object.assign(new Error(message), { kind: 'api' as const, status: 404, code: null })
