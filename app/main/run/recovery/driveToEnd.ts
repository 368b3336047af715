import type { CuaLoop } from '../../computerUse/loop/cuaLoop'
import { canEscalate } from '../../computerUse/loop/model/runTier'
import type { SegmentResult } from '../../computerUse/loop/segmentResult'
import { isModelError, isStop } from '../../modelAccess/modelErrors'
import { replanRemaining } from '../../planner/replanRemaining'
import type { RunCtx } from '../runCtx'
import { escalate } from './escalation'
import { endStuckRun, type Stuck } from './stuckEnd'

type RunLoop = Pick<CuaLoop, 'runCuaLoop'>

/**
 * Drives the plan a segment at a time. A run in trouble goes on with the deeper model, if there is one, and then with
 * other steps, until it ends or waits for its user.
 */
export const driveToEnd = async (ctx: RunCtx, conversationId: string, loop: RunLoop) => {
  while (true) {
    const end = await driveSegment(ctx, conversationId, loop)
    if (!end.ok) return end
    if (end.kind === 'escalate') await escalate(ctx, conversationId, end)
    else if (end.kind === 'replan') {
      if (!(await findOtherWay(ctx, conversationId, end))) {
        return endStuckRun(ctx, conversationId, end)
      }
    } else if ('capContinue' in end && ctx.settingsState.autonomousMode) {
      ctx.debug('cua.capAutoContinued', {})
    } else return end
  }
}

const driveSegment = async (
  ctx: RunCtx,
  conversationId: string,
  { runCuaLoop }: RunLoop,
): Promise<SegmentResult> => {
  try {
    return await runCuaLoop(ctx, conversationId)
  } catch (error) {
    // Whatever else failed would fail with the other model too.
    if (!isOutage(error) || !(await hasDeeperModel(ctx, conversationId))) throw error
  }
  await escalate(ctx, conversationId, { reason: 'provider' })
  return runCuaLoop(ctx, conversationId)
}

const isOutage = (error: unknown) =>
  isModelError(error) &&
  (error.kind === 'transport' || (error.kind === 'api' && error.status >= 500))

const hasDeeperModel = async ({ storage, settingsState }: RunCtx, conversationId: string) => {
  const { plan } = await storage.getConversation(conversationId)
  return plan?.status === 'running' && canEscalate(settingsState, plan)
}

/** Answers whether the run can go on. */
const findOtherWay = async (ctx: RunCtx, conversationId: string, { reason, blocker }: Stuck) => {
  if (await hasDeeperModel(ctx, conversationId)) {
    await escalate(ctx, conversationId, { reason: 'stuck', report: blocker })
    return true
  }
  try {
    if (await replanRemaining(ctx, conversationId, { reason, blocker })) return true
  } catch (error) {
    if (!isStop(error)) throw error
  }
  // What the user has stopped goes on to its card, from which they can resume it.
  return ctx.turn.state() === 'stopped'
}
