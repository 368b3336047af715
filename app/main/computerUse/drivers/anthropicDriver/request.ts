import type {
  ComputerToolset20260801,
  MessageCreateParamsNonStreaming,
} from '@anthropic-ai/sdk/resources/messages'
import { withoutEndSlashes } from '../../../../shared/address'
import { defaultModelForProvider } from '../../../../shared/defaultModel'
import { addressIn } from '../../../../shared/providerAddresses'
import { expectReply } from '../../../modelAccess/interfaces/expectReply'
import { MAX_TOKENS, messagesEndpoint } from '../../../modelAccess/interfaces/messagesInterface'
import type { View } from '../../../modelAccess/modelView'
import { emptyUsage } from '../../../modelAccess/pricing'
import { usageFromAnthropic } from '../../../modelAccess/usageReaders'
import { withoutLogin } from '../../../platform/webRequest'
import { buildAnthropicControlTools, buildAnthropicFunctionTools } from '../../tools/functionTools'
import { chosenModels } from '../chosenModels'
import { type CuaDriverOptions, offeredTools } from '../computerUseDriver'
import { buildSystemText, osEnvironment } from '../instructions'
import { normalizeReply, readReply } from './reply'
import { type Message, setCacheBreakpoint } from './transcript'

export const ANTHROPIC_ZOOM_LINE =
  'When a control or text is too small to read confidently, zoom into its region before acting — a zoomed view is far more reliable than guessing at tiny targets.'
/** The toolset offers a third click, and what is typed next would replace one word of a field. */
const TRIPLE_CLICK_LINE =
  'A triple click selects one word, as a double click does: to select all of a field, click into it and press the keys for that.'
export const COMPUTER_TOOL_TYPE = 'computer_toolset_20260801'
const COMPUTER_TOOLSET: ComputerToolset20260801 = {
  type: COMPUTER_TOOL_TYPE,
  // No input action stands for these members.
  configs: {
    left_mouse_down: { enabled: false },
    left_mouse_up: { enabled: false },
    cursor_position: { enabled: false },
  },
}

type Body = Omit<MessageCreateParamsNonStreaming, 'messages'> & { messages: Message[] }
type Options = {
  /** What the model sees of the screen. It answers at that scale. */
  view: View
  replyOnly?: boolean
}

/** Sends transcripts, with all that is the same in every request of a conversation, and reads the replies. */
export const createMessagesRequest = (options: CuaDriverOptions) => {
  const { settingsState, apiKey, debug, platform, runId } = options
  const isHosted = settingsState.provider === 'velmolink'
  const providerLabel = isHosted ? 'VelmoLink' : 'Anthropic CU'
  const model = resolveModel(settingsState)
  const { url, headers } = messagesEndpoint({
    baseUrl: resolveBaseUrl(settingsState),
    apiKey,
    runId: isHosted ? runId : null,
  })
  const system = buildSystemText({
    ...options,
    autonomousMode: settingsState.autonomousMode,
    capabilityLine: `${ANTHROPIC_ZOOM_LINE} ${TRIPLE_CLICK_LINE}`,
  })
  const tools = [
    COMPUTER_TOOLSET,
    ...buildAnthropicFunctionTools(),
    ...buildAnthropicControlTools(offeredTools(options)),
  ]
  const post = expectReply(options.postModelRequest, 'content')
  const runUsage = emptyUsage()

  const sendTranscript = async (transcript: Message[], { view, replyOnly }: Options) => {
    const body: Body = {
      model,
      max_tokens: MAX_TOKENS,
      system: [{ type: 'text', text: system, cache_control: { type: 'ephemeral' } }],
      tools,
      messages: setCacheBreakpoint(transcript),
      ...(replyOnly && { tool_choice: { type: 'none' } }),
    }
    debug?.('cua.request', {
      url: withoutLogin(url),
      model,
      environment: osEnvironment(platform),
      turns: transcript.length,
      display: `${view.display.width}x${view.display.height}`,
    })
    const { res, json } = await post({ url, headers, body, providerLabel, debug, debugTag: 'cua' })

    const reply = readReply(json)
    const response = normalizeReply(reply, view.scale)
    const usage = usageFromAnthropic(model, json, res, runUsage)
    const { unknownCalls } = response
    debug?.('cua.responseOk', {
      status: res.status,
      responseId: response.responseId,
      stopReason: reply.stopReason,
      reasoning: response.reasoning.length,
      hasMessage: Boolean(response.message),
      actions: response.computerCall?.actions.length ?? 0,
      functionCall: response.functionCall?.name ?? null,
      ...(unknownCalls.length > 0 && { unknownTools: unknownCalls }),
      done: response.done,
      usage,
      runUsage: { ...runUsage },
    })
    return { reply, response }
  }
  return { model, sendTranscript, usage: () => ({ ...runUsage }) }
}

type Settings = CuaDriverOptions['settingsState']

export const resolveBaseUrl = (settings: Settings) =>
  settings.provider === 'velmolink'
    ? withoutEndSlashes(settings.velmoBaseUrl)
    : addressIn(settings, 'anthropicBaseUrl')

export const resolveModel = (settings: Settings) =>
  settings.provider === 'velmolink'
    ? 'deep'
    : (chosenModels(settings)[0] ?? defaultModelForProvider('anthropic'))
