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
  isSessionGone: boolean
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
