import { summarizeError } from '../../state/debugLog'
import { bearer, isAccepted, sendToService } from '../serviceCall'

export type SendResult = { ok: true } | SendFailure
/** Without a status the service has not answered. */
type SendFailure = { ok: false; status?: number | null; error: string }

type Sending = {
  base: string
  apiKey: string
  method: 'POST' | 'PATCH'
  route: string
  body: object
  /** Names the request in the error of a refusal. */
  what: string
}

/** Tells the service something of a run. Never fails. */
export const trySend = async ({ apiKey, what, ...request }: Sending): Promise<SendResult> => {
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
