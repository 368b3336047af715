/** The functions that a model calls in the fallback. They have nothing to do with the MCP servers of users. */

import type { ChatCompletionFunctionTool } from 'openai/resources/chat/completions'
import { z } from 'zod'
import { asRecord } from '../../../shared/isRecord'
import type { InputAction } from '../../input/inputAction'
import { buildActionToolDefs, InputActionSchema } from '../../input/inputActionSchema'
import { stripNulls } from '../../modelAccess/answers/modelJson'
import { toStrictParameters } from '../../modelAccess/answers/strictJsonSchema'
import { isDestructiveTarget } from '../../planner/destructiveTarget'
import { TOOL_DESCRIPTIONS } from './descriptions'

/** The tools that end a step, or the run. */
const CONTROL_TOOLS = [
  {
    name: 'markStepDone',
    description:
      'Call when the current plan step is visibly complete on screen, to advance to the next step. When the last step is done the goal is complete.',
    parameters: toStrictParameters({
      note: z.string().describe('What you confirmed on screen.'),
    }),
  },
  {
    name: 'reportBlocked',
    description:
      'Call only when the goal genuinely cannot proceed (a required control is missing or greyed out, an app is not installed, or it needs information you do not have). Do not call this for a recoverable miss — observe the screen and try a different action instead.',
    parameters: toStrictParameters({ reason: z.string().describe('Why it cannot proceed.') }),
  },
]
const ACTION_TOOLS = buildActionToolDefs().map((tool) => ({
  ...tool,
  description: TOOL_DESCRIPTIONS[tool.name] ?? tool.name,
}))
const ACTION_NAMES = new Set<string>(ACTION_TOOLS.map(({ name }) => name))
const CONTROL_NAMES = new Set<string>(CONTROL_TOOLS.map(({ name }) => name))

/** All that a model without a computer tool may call. */
export const listTools = (): ChatCompletionFunctionTool[] =>
  [...ACTION_TOOLS, ...CONTROL_TOOLS].map((tool) => ({
    type: 'function',
    function: { ...tool, strict: true },
  }))

export const isActionTool = (name: string) => ACTION_NAMES.has(name)

export const isControlTool = (name: string) => CONTROL_NAMES.has(name)

/** What a call asks for. Models send null for what they leave out. */
export const buildInputAction = (
  name: string,
  args?: object,
): { ok: true; action: InputAction } | { ok: false; error: string } => {
  const call = InputActionSchema.safeParse(asAction(name, args))
  return call.success
    ? { ok: true, action: call.data }
    : { ok: false, error: z.prettifyError(call.error) }
}

/** A call as the action that it should be. Nobody has checked it yet. */
export const asAction = (name: string, args: object = {}) => ({
  ...asRecord(stripNulls(args)),
  type: name,
})

/** Whether the user should see it before it is done. */
export const isDestructiveAction = (action?: InputAction | null) => {
  if (!action) return false
  return (
    ('target' in action && isDestructiveTarget(action.target)) ||
    ('appName' in action && isDestructiveTarget(action.appName)) ||
    ('url' in action && isDestructiveTarget(action.url))
  )
}
