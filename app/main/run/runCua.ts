import type { CuaLoop } from '../computerUse/loop/cuaLoop'
import { giveDesktopBack } from '../computerUse/loop/endings/giveDesktopBack'
import { summarizeError } from '../state/debugLog'
import type { RunPlan } from './approvedPlan'
import { openChat } from './chat'
import type { Driving } from './driving'
import { extractLesson } from './followUps/lesson'
import type { RecapTails } from './followUps/recapTails'
import { draftSkill } from './followUps/skillDraft'
import { driveToEnd } from './recovery/driveToEnd'
import { askAboutFoundGoal } from './recovery/reframe'
import type { ReportTerminal } from './reportTerminal'
import type { RunCtx } from './runCtx'

type Dependencies = Pick<RecapTails, 'startRecap'> & {
  loop: Pick<CuaLoop, 'runCuaLoop' | 'takeNotes'>
  driving: Pick<Driving, 'begin' | 'clearScreen' | 'end'>
  reportTerminal: ReportTerminal
}

/** Drives the plan of a chat to its end or its next card, and then sees to what the run leaves behind. */
export const createRunCua = (dependencies: Dependencies): RunPlan => {
  const { loop, driving, reportTerminal, startRecap } = dependencies

  const drive = async (ctx: RunCtx, conversationId: string) => {
    await driving.begin()
    const captureForCua: RunCtx['captureForCua'] = async (chat) => {
      // The user may have opened the main window meanwhile.
      await driving.clearScreen()
      return ctx.captureForCua(chat)
    }
    try {
      return await driveToEnd({ ...ctx, captureForCua }, conversationId, loop)
    } finally {
      // All that follows can take minutes.
      await giveDesktopBack(ctx.turn)
      driving.end()
      await keepNotes(ctx, conversationId, loop)
      ctx.emitMessage(conversationId)
    }
  }

  return async (ctx, conversationId) => {
    const end = await drive(ctx, conversationId)
    await reportTerminal(ctx, conversationId, end)
    if (!end.ok) return end
    if (end.kind === 'done') {
      const { recap, ...done } = end
      await draftSkill(ctx, conversationId, done)
      startRecap(ctx, conversationId, recap)
      return done
    }
    if (end.kind !== 'message' || !('failureDetail' in end)) return end
    await extractLesson(ctx, conversationId, end)
    if (!end.handback) return end
    return (await askAboutFoundGoal(ctx, conversationId, end.handbackMessage)) ?? end
  }
}

/** What the user wrote when no segment took it any more. */
const keepNotes = async (
  ctx: RunCtx,
  conversationId: string,
  { takeNotes }: Pick<CuaLoop, 'takeNotes'>,
) => {
  const { write } = openChat(ctx, conversationId)
  for (const { text } of takeNotes(conversationId)) {
    await write(text).catch((error) => ctx.debug('agent.noteLost', summarizeError(error)))
  }
}
