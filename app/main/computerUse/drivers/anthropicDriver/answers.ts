import type { ImageBlockParam } from '@anthropic-ai/sdk/resources/messages'
import { joinGiven } from '../../../../shared/joinGiven'
import type { Rectangle } from '../../../platform/desktop'
import { summarizeError } from '../../../state/debugLog'
import type { NextArgs, ResumeArgs } from '../computerUseDriver'
import { pausedCallOutput } from '../instructions'
import { isComputerMember } from './members'
import type { ComputerBlock, ToolUse } from './reply'
import { type ToolResult, textBlock, textBlocks, type UserBlock } from './transcript'

export const NOT_EXECUTED_AFTER_FAILURE =
  'Not executed: an earlier computer action in this turn failed.'
const NOT_RUN =
  'Not executed — this call did not run this turn. Call this tool again if you still need it.'
const NOT_RECOGNIZED =
  'Not executed — this call was not recognized by the app. Use only the offered tools.'
const INTERRUPTED =
  'Interrupted: the run paused before this finished, so it may not have run. The screen now is below.'
const RAN = 'This ran before the run paused. The screen now is below.'

/** What the newest reply asks for. The service wants an answer to each of its tool uses. */
export type PendingCalls = { toolUses: ToolUse[]; blocks: ComputerBlock[] }
type Outcome = NextArgs & {
  /** The screen after the batch. Without it no use of the computer was carried out. */
  image?: ImageBlockParam
  zoom: (rect: Rectangle) => ImageBlockParam
}
type Pause = Pick<ResumeArgs, 'callOutput' | 'functionOutputs' | 'haveActionsRun' | 'note'> & {
  image: ImageBlockParam
}

/** What came of the newest reply, or what the model is told after it had stopped. */
export const answerReply = (pending: PendingCalls, outcome: Outcome): UserBlock[] => {
  const { userText, recitation, image } = outcome
  const answers = userText
    ? [...answerUnrecognized(pending), textBlock(userText), ...(image ? [image] : [])]
    : answerBatch(pending, outcome)
  return [...answers, ...textBlocks(recitation)]
}

/** Tells the model what came of each tool use, and shows it the screen that they left. */
const answerBatch = (pending: PendingCalls, outcome: Outcome): UserBlock[] => {
  const { note, failedActionIndex, image } = outcome
  const results = pending.toolUses.map((toolUse) => answerToolUse(toolUse, pending, outcome))
  if (!image) return [...results, ...textBlocks(note)]
  if (results.length === 0) return [...textBlocks(note), image]
  if (typeof failedActionIndex === 'number') {
    const remark = joinGiven(['Current screen after the failure:', note])
    return [...results, textBlock(remark), image]
  }
  // Only a tool use that was carried out has a list for an answer.
  const lastRun = results
    .flatMap(({ content }) => (typeof content === 'string' ? [] : [content]))
    .at(-1)
  if (!lastRun?.every(({ type }) => type === 'text')) return [...results, ...textBlocks(note)]
  lastRun.push(...textBlocks(note), image)
  return results
}

const answerToolUse = (
  toolUse: ToolUse,
  { blocks }: PendingCalls,
  { functionOutputs, actionError, failedActionIndex, image, zoom }: Outcome,
) => {
  const given = functionOutputs?.find(({ callId }) => callId === toolUse.id)
  if (given) return toolResult(toolUse, given.output)
  const block = blocks.find(({ id }) => id === toolUse.id)
  if (!block) return toolResult(toolUse, NOT_RUN)
  if (!image) return toolError(toolUse, NOT_RUN)

  const { member, firstActionIndex, actionCount, zoomRect } = block
  if (typeof failedActionIndex === 'number') {
    if (firstActionIndex > failedActionIndex) return toolError(toolUse, NOT_EXECUTED_AFTER_FAILURE)
    const isToBlame = firstActionIndex + actionCount > failedActionIndex
    if (isToBlame) return toolError(toolUse, `Error: ${actionError || 'this action failed'}`)
  }
  if (member === 'screenshot') return toolResult(toolUse, [image])
  if (!zoomRect) return toolResult(toolUse, [textBlock('OK')])
  try {
    return toolResult(toolUse, [zoom(zoomRect)])
  } catch (error) {
    return toolError(toolUse, `Error: ${summarizeError(error).message}`)
  }
}

/** Answers a reply that the run paused on, with the screen as it is now, and what happened meanwhile. */
export const answerPaused = (
  { toolUses, blocks }: PendingCalls,
  { note, image, haveActionsRun, ...outputs }: Pause,
): UserBlock[] => {
  const answers = toolUses.map((toolUse) => {
    if (!blocks.some(({ id }) => id === toolUse.id)) {
      return toolResult(toolUse, pausedCallOutput(outputs, toolUse.id))
    }
    return haveActionsRun ? toolResult(toolUse, RAN) : toolError(toolUse, INTERRUPTED)
  })
  return [...answers, image, ...textBlocks(note)]
}

/** Answers a reply that counted as the end, since it asked only for tools that do not exist. */
const answerUnrecognized = ({ toolUses }: PendingCalls) =>
  toolUses.map((toolUse) => toolError(toolUse, NOT_RECOGNIZED))

/** Answers such a reply while the model may still find the right tool. */
export const answerUnrouted = ({ toolUses }: PendingCalls): UserBlock[] =>
  toolUses.map((toolUse) => {
    const { name } = toolUse
    return toolError(
      toolUse,
      isComputerMember(name)
        ? `Not executed: "${name}" is an action of the computer tool, not a tool of its own. Call the computer tool's ${name} action instead.`
        : `Not executed: there is no tool named "${name}". Use only the offered tools.`,
    )
  })

const toolResult = ({ id, toolset_name }: ToolUse, content: ToolResult['content']): ToolResult => ({
  type: 'tool_result',
  tool_use_id: id,
  // The service refuses an answer that names another toolset than the tool use did, or one where it named none.
  ...(toolset_name && { toolset_name }),
  content,
})
const toolError = (toolUse: ToolUse, message: string): ToolResult => ({
  ...toolResult(toolUse, message),
  is_error: true,
})
