import type { ServerResponse } from 'node:http'
import { json } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'
import { asRecord } from '../../shared/isRecord'
import { startServer } from '../servers/startServer'
import type { ModelAction } from './computerActions'
import { callsIn, isSwitchedOff, type OpenCalls, whyRefused } from './refusals'
import { type Reply, writeChatCompletion, writeMessage, writeResponse } from './replies'
import { type ReceivedRequest, readRequest } from './request'
import { signThoughts } from './thoughts'

export type { ReceivedRequest } from './request'

/** Stands for the model, which is as slow as the script, and hangs when that never settles. */
export type ModelScript = (request: ReceivedRequest) => ModelAnswer | Promise<ModelAnswer>
export type ModelAnswer = string | Words | Refusal | OtherBody

type Words = {
  text?: string
  /** Why the model does not want to answer. */
  refusal?: string
  /** The model had to end before it was done. */
  isCutOff?: boolean
  /** What the model does with the computer. */
  actions?: ModelAction[]
  /** What the provider doubts about these actions. Only the Responses interface has such checks. */
  safetyChecks?: Reply['safetyChecks']
  /**
   * Functions that the model calls. Text as `args` is sent as it is, even when it is no JSON. Only the Messages
   * interface has sets of tools.
   */
  calls?: { name: string; args: unknown; toolset?: string }[]
  /** The model calls its functions before it uses the computer. */
  callsFirst?: boolean
  usage?: Partial<Reply['usage']>
  /** Only half of the answer arrives. Then the connection breaks, or nothing more comes. */
  afterHalf?: 'break' | 'hang'
}
/** An error, which is sent in the form of the provider that was asked. */
type Refusal = { status: number; error: string; code?: string }
/** Any other body. Text is sent as a web page, such as the first page of a hotel's Wi-Fi. */
type OtherBody = { status?: number; body: unknown }

const ENDPOINTS: Record<string, (reply: Reply) => object> = {
  '/velmolink/v1/responses': writeResponse,
  '/velmolink/v1/messages': writeMessage,
  '/anthropic/v1/messages': writeMessage,
  '/openai/v1/chat/completions': writeChatCompletion,
  '/openai/v1/responses': writeResponse,
  '/meta/v1/responses': writeResponse,
}
const USAGE = { input: 100, output: 10, cacheRead: 0, cacheWrite: 0 }
/** The hosted service adds these to each answer that it bills, in whole microdollars. */
const HOSTED_COSTS = {
  'x-velmo-cost-usd-micros': '8976',
  'x-velmo-provider-cost-usd-micros': '6410',
}

/**
 * Starts a server that speaks for every model provider, with a script as the model. Requests are read, refused and
 * answered as by the real ones.
 */
export const startModelService = async (script: ModelScript) => {
  const requests: ReceivedRequest[] = []
  /** The calls that each reply has made, by its id. A conversation that begins has no reply yet. */
  const callsOf = new Map<unknown, OpenCalls>([[undefined, new Map()]])

  const { address, end } = await startServer(async (incoming, response) => {
    // There is no body when the program was stopped while it was still sending.
    const body = await json(incoming).catch(() => null)
    if (!body) return
    const request = readRequest(incoming, body)
    const number = requests.push(request)
    const refusal = whyRefused(request, callsOf.get(request.body.previous_response_id))
    const answer = refusal ? { status: 400, error: refusal } : await answerTo(request, script)
    const written = writeAnswer(request, answer, number)
    const reply = asRecord(written.body)
    if (reply.id) callsOf.set(reply.id, callsIn([reply.output].flat()))
    send(response, request, { ...written, body: signThoughts(written.body, request.body) })
  })

  return {
    /** The settings with which the program asks here. */
    addresses: {
      velmoBaseUrl: `${address}/velmolink`,
      anthropicBaseUrl: `${address}/anthropic`,
      openaiBaseUrl: `${address}/openai/v1`,
      metaBaseUrl: `${address}/meta/v1`,
    },
    /** All that was asked so far. */
    requests,
    end,
  }
}

const answerTo = async (request: ReceivedRequest, script: ModelScript): Promise<ModelAnswer> => {
  if (!ENDPOINTS[request.path]) return { status: 404, error: `There is no ${request.path}` }
  if (isSwitchedOff(request)) return { status: 404, error: 'The model does not exist' }
  try {
    return await script(request)
  } catch (error) {
    // A failed `expect` in a script is to be read in the program's own error.
    return { status: 400, error: String(error) }
  }
}

type Written = { status: number; body: unknown; afterHalf?: Words['afterHalf'] }

const writeAnswer = (request: ReceivedRequest, answer: ModelAnswer, number: number): Written => {
  if (typeof answer === 'string') return writeAnswer(request, { text: answer }, number)
  if ('body' in answer) return { status: 200, ...answer }
  if ('error' in answer) return { status: answer.status, body: errorBody(request, answer) }
  const { text = '', refusal = null, isCutOff = false, usage, afterHalf } = answer
  const { actions = [], safetyChecks = [], calls = [], callsFirst = false } = answer
  const body = ENDPOINTS[request.path]?.({
    id: `reply_${number}`,
    model: String(request.body.model),
    text,
    refusal,
    isCutOff,
    actions,
    safetyChecks,
    calls: calls.map((call, index) => ({ id: `call_${number}_${index}`, ...call })),
    callsFirst,
    usage: { ...USAGE, ...usage },
  })
  return { status: 200, body, afterHalf }
}
const errorBody = ({ path }: ReceivedRequest, { error: message, code = 'refused' }: Refusal) =>
  /^\/(openai|meta)\//.test(path)
    ? { error: { message, type: 'invalid_request_error', param: null, code } }
    : { type: 'error', error: { type: code, message } }

const send = (response: ServerResponse, { path }: ReceivedRequest, written: Written) => {
  const { status, body, afterHalf } = written
  const isPage = typeof body === 'string'
  // The services compress too, and a reader may hang on the last bytes of what is compressed.
  const bytes = gzipSync(isPage ? body : JSON.stringify(body))
  response.writeHead(status, {
    'content-type': isPage ? 'text/html' : 'application/json',
    'content-encoding': 'gzip',
    'content-length': bytes.length,
    ...(status === 200 && path.startsWith('/velmolink/') && HOSTED_COSTS),
  })
  if (!afterHalf) response.end(bytes)
  else {
    response.write(bytes.subarray(0, bytes.length / 2), () => {
      if (afterHalf === 'break') response.destroy()
    })
  }
}
