import type { ServerResponse } from 'node:http'
import { json } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'
import { startServer } from '../servers/startServer'
import type { ModelAction } from './computerActions'
import { callsIn, isSwitchedOff, type OpenCalls, whyRefused } from './refusals'
import { type Reply, writeChatCompletion, writeMessage, writeResponse } from './replies'
import { isRecord, type ReceivedRequest, readRequest } from './request'
import { signThoughts } from './thoughts'

export type { ReceivedRequest } from './request'

/** Stands for the model. It is slow when it takes its time, and hangs when it never settles. */
export type ModelScript = (request: ReceivedRequest) => ModelAnswer | Promise<ModelAnswer>
export type ModelAnswer = string | Words | Refusal | OtherBody

type Words = {
  text?: string
  /** What the model says in place of an answer. */
  refusal?: string
  /** The model had to end before it was done. */
  isCutOff?: boolean
  /** What the model does with the computer, before it calls any function. */
  actions?: ModelAction[]
  /** About these actions. Only the Responses interface has them. */
  safetyChecks?: Reply['safetyChecks']
  /**
   * Functions that the model calls. Text as `args` is sent as it is, even when it is no JSON. The Messages interface
   * also has sets of tools.
   */
  calls?: { name: string; args: unknown; toolset?: string }[]
  usage?: Partial<Reply['usage']>
  /** Only half of the answer arrives. Then the connection breaks, or nothing more comes. */
  afterHalf?: 'break' | 'hang'
}
/** Sent in the error body of the provider that was asked. */
type Refusal = { status: number; error: string; code?: string }
/** A body as it stands. Text is a web page, such as that of a hotel that wants a login first. */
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
/** In whole microdollars, on all that the hosted service bills. */
const HOSTED_COSTS = {
  'x-velmo-cost-usd-micros': '8976',
  'x-velmo-provider-cost-usd-micros': '6410',
}

/** All model providers on one port of this computer, with a script in the place of the model. */
export const startModelService = async (script: ModelScript) => {
  const requests: ReceivedRequest[] = []
  /** By the reply that made them. A conversation that begins has none. */
  const callsOf = new Map<unknown, OpenCalls>([[undefined, new Map()]])

  const { address, end } = await startServer(async (incoming, response) => {
    // None when the program stopped while it was still sending.
    const body = await json(incoming).catch(() => null)
    if (!body) return
    const request = readRequest(incoming, body)
    const number = requests.push(request)
    const refusal = whyRefused(request, callsOf.get(request.body.previous_response_id))
    const answer = refusal ? { status: 400, error: refusal } : await answerTo(request, script)
    const written = writeAnswer(request, answer, number)
    const reply = isRecord(written.body) ? written.body : {}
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
    // Such as a failed check of what was asked. The program's own error then tells it.
    return { status: 400, error: String(error) }
  }
}

type Written = { status: number; body: unknown; afterHalf?: Words['afterHalf'] }

const writeAnswer = (request: ReceivedRequest, answer: ModelAnswer, number: number): Written => {
  if (typeof answer === 'string') return writeAnswer(request, { text: answer }, number)
  if ('body' in answer) return { status: 200, ...answer }
  if ('error' in answer) return { status: answer.status, body: errorBody(request, answer) }
  const { text = '', refusal = null, isCutOff = false, usage, afterHalf } = answer
  const { actions = [], safetyChecks = [], calls = [] } = answer
  const body = ENDPOINTS[request.path]?.({
    id: `reply_${number}`,
    model: String(request.body.model),
    text,
    refusal,
    isCutOff,
    actions,
    safetyChecks,
    calls: calls.map((call, index) => ({ id: `call_${number}_${index}`, ...call })),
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
