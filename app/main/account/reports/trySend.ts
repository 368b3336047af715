import { summarizeError } from '../../state/debugLog'
import { bearer, isAccepted, sendToService } from '../serviceCall'

export type SendResult = { ok: true } | SendFailure
/** It has a status when the service has answered. */
type SendFailure = { ok: false; status?: number; error: string }

type Message = {
  base: string
  apiKey: string
  method: 'POST' | 'PATCH'
  route: string
  body: object
  /** How a refusal is told. */
  what: string
}

/** Tells the service something of a run. Never fails. */
export const trySend = async ({ apiKey, what, ...request }: Message): Promise<SendResult> => {
  try {
    const reply = await sendToService({ ...request, headers: bearer(apiKey) })
    const { status } = reply
    return isAccepted(reply)
      ? { ok: true }
      : { ok: false, status, error: `${what} failed (${status})` }
  } catch (error) {
    const { message, code } = summarizeError(error)
    return { ok: false, error: typeof code === 'string' ? `${message} (${code})` : message }
  }
}
