import { asRecord } from '../../../../shared/isRecord'
import { withoutKeys } from '../../../platform/keysInTexts'
import { parseAnswer } from '../../../platform/parseAnswer'
import { readBody } from '../../../platform/webRequest'
import { readEventStream } from './eventStream'
import { mcpError } from './mcpError'

const MAX_QUOTED_CHARS = 300

export type Reply = {
  res: Response
  /** Null when there was none. */
  answer: unknown
  /** What `readRefusal` has read. */
  refusal: string
  /** The headers by which the server knew the user. */
  credentials: Record<string, string>
}

/** The answer to the request with this id. What else a stream brings is passed over, and its end not awaited. */
export const findAnswer = async (
  res: Response,
  chunks: AsyncIterable<Uint8Array>,
  id: number,
): Promise<unknown> => {
  if (!isEventStream(res)) return parseAnswer(await readBody(chunks))
  for await (const message of readEventStream(chunks)) {
    const { id: answered, result, error } = asRecord(message)
    if (answered === id && (result !== undefined || error !== undefined)) return message
  }
  return null
}
const isEventStream = ({ headers }: Response) =>
  /text\/event-stream/i.test(headers.get('content-type') ?? '')

/** With these, a server may mean that it does not know the session. */
const DOUBTFUL = [400, 401, 404]
/** Enough for a sentence. A server may go on for as long as it likes. */
const MAX_REFUSAL_BYTES = 10_000

/** Why a server did not take a request, where the status leaves that open. */
export const readRefusal = async ({ status }: Response, chunks: AsyncIterable<Uint8Array>) => {
  const read: Uint8Array[] = []
  let bytes = 0
  if (DOUBTFUL.includes(status)) {
    for await (const chunk of chunks) {
      read.push(chunk)
      bytes += chunk.length
      if (bytes > MAX_REFUSAL_BYTES) break
    }
  }
  return new TextDecoder().decode(Buffer.concat(read))
}

/** How servers begin when they do not know the session. A shop, too, speaks of sessions that are closed or paid. */
const UNKNOWN_SESSION =
  /^([a-z ]+: )?(mcp-session-id|session( id)? (not found|missing|expired|invalid)|(missing|invalid|unknown|expired|no valid)( or \w+)? session|(server )?not initialized)\b/i

/** What a server says in a refusal, which is a text or one of the usual records around it. */
const saidIn = (refusal: string) => {
  const { error, message } = asRecord(parseAnswer(refusal))
  const texts = [asRecord(error).message, error, message].filter((text) => typeof text === 'string')
  return texts[0] ?? refusal
}

/**
 * Whether a server has not looked at a request, since it has forgotten the session. It should answer 404 then, but many
 * that have restarted answer 400 and say so. Others refuse with the same codes what a tool was asked for, and that must
 * not be sent again.
 */
export const isSessionGone = ({ res, refusal }: Reply, id: number) => {
  const isAnswer = asRecord(parseAnswer(refusal)).id === id
  return (res.status === 404 && !isAnswer) || UNKNOWN_SESSION.test(saidIn(refusal))
}

type Question = { id: number; isSignedIn: boolean }

/** The result in a reply. Fails when it has none, and says why. */
export const resultOf = (
  { res, answer, credentials }: Reply,
  { id, isSignedIn }: Question,
): unknown => {
  const { status } = res
  if (status === 401 || status === 403) {
    const refused = isSignedIn ? 'sign-in' : 'key'
    const challenge = res.headers.get('www-authenticate')
    const message = `the server refused the ${refused} (HTTP ${status})`
    throw mcpError(message, { kind: 'auth', status, challenge })
  }
  if (!res.ok) throw mcpError(`the server answered HTTP ${status}`, { kind: 'http', status })
  if (answer === null) {
    throw mcpError(
      isEventStream(res)
        ? 'the server closed the stream without answering'
        : "the server's answer was not JSON",
    )
  }
  const { id: answered, result, error } = asRecord(answer)
  // A proxy in front of the server may answer in its place: "Bad gateway".
  if (!error && result === undefined && answered !== id) {
    throw mcpError("the server's answer held no result")
  }
  if (!error) return result
  const { message, code } = asRecord(error)
  // Some servers quote the key that they were sent.
  const said = withoutKeys(String(message || 'unknown'), credentials)
  const quoted = said.slice(0, MAX_QUOTED_CHARS)
  throw mcpError('the server answered an error', { kind: 'rpc', code, said: quoted })
}
