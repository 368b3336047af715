import { z } from 'zod'
import { withClosingKey } from '../../input/closingKey'
import type { InputAction } from '../../input/inputAction'
import { InputActionSchema } from '../../input/inputActionSchema'
import type { Point } from '../../platform/desktop'
import { type Chat, type Chats, openChat } from '../../runParts/chat'
import {
  findLastUserGoal,
  isClick,
  isGroundedClick,
  normalizeInputActionsForGoal,
} from '../goalActions/goalActions'
import { inputActionRoute, isLaunchApp, isMacWindowOp, isOpenUrl } from './actionRoute'
import type { LaunchApps } from './launchApps'
import type { OpenUrls } from './openUrls'
import type { OperateMacWindows } from './operateMacWindows'
import type { ApprovedActionResult } from './result'
import type { BatchContext, RunPipeline } from './runPipeline'

type Dependencies = {
  chats: Chats
  openUrls: OpenUrls
  launchApps: LaunchApps
  operateMacWindows: OperateMacWindows
  runPipeline: RunPipeline
  platform: string
}
type Options = {
  /** The application that the run works in. */
  focusApp?: string | null
  /** Where the run's last click was, if nothing was done since. */
  previousLockedCapture?: Point | null
}

/** Checks a batch, and has each of its parts done by what is surest for it. */
export const createExecuteApproved = (dependencies: Dependencies) => {
  const { chats, openUrls, launchApps, operateMacWindows, runPipeline, platform } = dependencies

  const runPart = (chat: Chat, actions: InputAction[], context: BatchContext) => {
    switch (inputActionRoute(actions, platform)) {
      case 'openUrl':
        return openUrls(chat, actions.filter(isOpenUrl), context.focusApp)
      case 'launchApp':
        return launchApps(chat, actions.filter(isLaunchApp))
      case 'macWindowOp':
        return operateMacWindows(chat, actions.filter(isMacWindowOp))
      case 'pipeline':
        return runPipeline(chat, actions, context)
    }
  }

  /** Throws once the agent's turn is over, and for what the system has no way to do. */
  return async (
    conversationId: string,
    batch: unknown,
    { focusApp = null, previousLockedCapture = null }: Options = {},
  ): Promise<ApprovedActionResult> => {
    const proposed = z.array(InputActionSchema).parse(batch).flatMap(withClosingKey)
    const chat = openChat(chats, conversationId)
    const userGoal = proposed.some(isClick) ? findLastUserGoal(await chat.read()) : ''
    const context = { userGoal, focusApp, previousLockedCapture }

    const actions = normalizeInputActionsForGoal(proposed, userGoal, { platform })
    const [before, rest] = splitBeforeClick(actions)
    if (before.length === 0) return runPart(chat, rest, context)
    const first = await runPart(chat, before, context)
    if (!first.ok) return first
    const second = await runPart(chat, rest, context)
    return second.ok ? { ...second, log: `${first.log}; ${second.log}` } : second
  }
}

/** A target is looked for only when all before it is done: that may bring its window to the front. */
const splitBeforeClick = (actions: InputAction[]) => {
  const beforeClick = actions.slice(0, Math.max(0, actions.findIndex(isGroundedClick)))
  const start = beforeClick.findLastIndex(({ type }) => type !== 'focusWindow') + 1
  return [actions.slice(0, start), actions.slice(start)] as const
}
