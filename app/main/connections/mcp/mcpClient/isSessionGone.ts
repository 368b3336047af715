import { asRecord } from '../../../../shared/isRecord'
import { parseAnswer } from '../../../platform/parseAnswer'

/** With these, a server may mean that it does not know the session. */
const DOUBTFUL = [400, 401, 404]
/** How servers begin then. A shop, too, speaks of sessions that are closed or paid. */
const UNKNOWN_SESSION =
  /^([a-z ]+: )?(mcp-session-id|session( id)? (not found|missing|expired|invalid)|(missing|invalid|unknown|expired|no valid)( or \w+)? session|(server )?not initialized)\b/i

/**
 * Whether a server has not looked at the request with this id, since it has forgotten the session. It should answer 404
 * then, but many that have restarted answer 400 and say so. Others refuse with the same codes what a tool was asked for,
 * and that must not be sent again.
 */
export const isSessionGone = async (
  { status }: Response,
  chunks: AsyncIterable<Uint8Array>,
  id?: number,
) => {
  if (!DOUBTFUL.includes(status)) return false
  const refusal = await readStart(chunks)
  const json = asRecord(parseAnswer(refusal))
  return (status === 404 && json.id !== id) || UNKNOWN_SESSION.test(saidIn(json) ?? refusal)
}

/** What one of the usual records around a refusal says. */
const saidIn = ({ error, message }: Record<string, unknown>) =>
  [asRecord(error).message, error, message].find((text) => typeof text === 'string')

/** Enough for a sentence. A server may go on for as long as it likes. */
const MAX_REFUSAL_BYTES = 10_000
const readStart = async (chunks: AsyncIterable<Uint8Array>) => {
  const read: Uint8Array[] = []
  let bytes = 0
  for await (const chunk of chunks) {
    read.push(chunk)
    bytes += chunk.length
    if (bytes > MAX_REFUSAL_BYTES) break
  }
  return new TextDecoder().decode(Buffer.concat(read))
}
