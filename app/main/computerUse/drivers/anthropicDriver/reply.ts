import { z } from 'zod'
import { joinGiven } from '../../../../shared/joinGiven'
import { wholeListOf } from '../../../../shared/lists'
import type { CuaAction } from '../../../modelAccess/interfaces/cuaAction'
import { unfinishedMessage } from '../../../modelAccess/interfaces/messagesInterface'
import type {
  ComputerCall,
  FunctionCall,
  NormalizedResponse,
} from '../../../modelAccess/interfaces/responsesReply'
import { hasRefused } from '../../../modelAccess/modelErrors'
import type { Point, Rectangle } from '../../../platform/desktop'
import { isCuaControlTool, isCuaFunctionTool } from '../../tools/functionTools'
import { mapAnthropicAction } from './members'

export type AnthropicReply = ReturnType<typeof readReply>
export type ToolUse = z.infer<typeof ToolUseSchema>

/** The share that one use of the computer has in the batch of its reply. */
export type ComputerBlock = {
  id: string
  member: string
  firstActionIndex: number
  actionCount: number
  /** The region to look at more closely, in pixels of the capture. */
  zoomRect: Rectangle | null
}
type AnthropicResponse = NormalizedResponse & {
  computerCall: (ComputerCall & { batchIds: string[]; blocks: ComputerBlock[] }) | null
  /** The names of tools that do not exist. */
  unknownCalls: string[]
}

/** What the driver needs of a reply, checked. */
export const readReply = (raw: unknown) => {
  const { id, stop_reason: stopReason, content: received } = ReplySchema.parse(raw ?? {})
  const unfinished = unfinishedMessage(raw)
  const texts = received.filter(hasType('text')).map((block) => TextSchema.parse(block).text)
  // The rest of an unfinished reply does not count. Sent back, a tool use that was cut off would be refused.
  const content = unfinished ? [] : received
  return {
    id,
    stopReason,
    isUnfinished: unfinished !== null,
    ...(hasRefused(unfinished) && { isRefusal: true as const }),
    /** The content as it must be sent back. */
    content,
    text: joinGiven(texts, ' ').trim() || (unfinished?.refusal ?? ''),
    toolUses: content.filter(hasType('tool_use')).map((block) => ToolUseSchema.parse(block)),
    raw,
  }
}
const hasType = (type: string) => (block: { type: string }) => block.type === type

/** What a reply says and asks for. All uses of the computer are one batch, at the scale of the picture it is about. */
export const normalizeReply = (
  { id, text, toolUses, isUnfinished, isRefusal, raw }: AnthropicReply,
  scale: Point,
): AnthropicResponse => {
  const actions: CuaAction[] = []
  const blocks: ComputerBlock[] = []
  const functionCalls: FunctionCall[] = []
  const unknownCalls: string[] = []
  for (const toolUse of toolUses) {
    const { id, name, input } = toolUse
    const member = memberOf(toolUse)
    if (member !== null) {
      const own = mapAnthropicAction(member, input, scale.x, scale.y)
      const zoomRect = own[0]?.rect ?? null
      const firstActionIndex = actions.length
      blocks.push({ id, member, firstActionIndex, actionCount: own.length, zoomRect })
      actions.push(...own)
    } else if (isCuaFunctionTool(name) || isCuaControlTool(name)) {
      functionCalls.push({ callId: id, name, arguments: input, beforeAction: actions.length })
    } else {
      unknownCalls.push(name)
    }
  }
  const batchIds = blocks.map(({ id }) => id)
  const callId = batchIds.at(-1)
  const asksForMore = callId !== undefined || functionCalls.length > 0
  return {
    responseId: id,
    reasoning: text && asksForMore ? [text] : [],
    message: asksForMore ? '' : text,
    ...(asksForMore && { besideCalls: text }),
    computerCall:
      callId === undefined ? null : { callId, actions, pendingSafetyChecks: [], batchIds, blocks },
    functionCall: functionCalls[0] ?? null,
    functionCalls,
    unknownCalls,
    done: !asksForMore && !isUnfinished,
    isUnfinished,
    ...(isRefusal && { isRefusal }),
    raw,
  }
}

/** The member of the computer tool that is used, or null. An earlier form of the tool names it in the input. */
const memberOf = ({ name, toolset_name, input }: ToolUse) => {
  if (toolset_name === 'computer') return name
  if (name !== 'computer') return null
  return typeof input.action === 'string' ? input.action : ''
}

const Text = z.string().catch('')
const TextSchema = z.object({ text: Text })
const ToolUseSchema = z.object({
  id: Text,
  name: Text,
  input: z.record(z.string(), z.unknown()).catch({}),
  toolset_name: z.string().nullish().catch(null),
})
const ReplySchema = z.object({
  id: z.string().nullable().catch(null),
  stop_reason: z.string().nullable().catch(null),
  content: wholeListOf(z.looseObject({ type: z.string() })).catch([]),
})
