import type { NormalizedResponse } from '../../../modelAccess/interfaces/responsesReply'
import { responsesApiRequest } from '../../../modelAccess/interfaces/responsesTransport'
import type { View } from '../../../modelAccess/modelView'
import { emptyUsage } from '../../../modelAccess/pricing'
import { buildCuaControlTools, buildCuaFunctionTools } from '../../tools/functionTools'
import { type CuaDriverOptions, offeredTools } from '../computerUseDriver'
import { buildSystemText } from '../instructions'
import { toolDef } from './computerTool'
import { providerLabel, resolveBaseUrl, resolveModel } from './endpoint'
import { canonicalMetaAction, createMetaBody } from './meta'
import type { News, RequestBody } from './requestBody'
import { rescaleResponse, withActions } from './view'

/** Sends the turns of one conversation, with all that the service wants to be told each time. */
export const createResponsesRequest = (options: CuaDriverOptions) => {
  const { settingsState, apiKey, postModelRequest, debug, platform, runId } = options
  const { provider, autonomousMode, cuaLegacyComputerTool } = settingsState
  const model = resolveModel(settingsState)
  const endpoint = {
    baseUrl: resolveBaseUrl(settingsState),
    apiKey,
    runId: provider === 'velmolink' ? runId : null,
    providerLabel: providerLabel(settingsState),
  }
  // The service keeps what it made of these, as long as they stay the same to the letter.
  const instructions = buildSystemText({ ...options, autonomousMode })
  const functionTools = [...buildCuaFunctionTools(), ...buildCuaControlTools(offeredTools(options))]
  const metaBody = provider === 'meta' ? createMetaBody() : null
  const runUsage = emptyUsage()

  /** The view is that of the picture that the model saw last, and the actions come in pixels of its capture. */
  const sendNews = async (news: News, { display, scale }: View): Promise<NormalizedResponse> => {
    const { width, height } = display
    const body: RequestBody = {
      model,
      instructions,
      tools: [toolDef(model, width, height, platform, cuaLegacyComputerTool), ...functionTools],
      truncation: 'auto',
      ...news,
    }
    const reply = await responsesApiRequest({
      ...endpoint,
      postModelRequest,
      debug,
      runUsage,
      body: metaBody?.(body) ?? body,
      display: `${width}x${height}`,
    })
    const { x, y } = scale
    const canonical = metaBody
      ? withActions(reply, (action) => canonicalMetaAction(action, x, y))
      : reply
    return rescaleResponse(canonical, x, y)
  }

  return { model, usage: () => ({ ...runUsage }), sendNews }
}
