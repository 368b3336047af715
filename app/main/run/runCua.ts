import type { CuaLoop } from '../computerUse/loop/cuaLoop'
import { giveDesktopBack } from '../computerUse/loop/endings/giveDesktopBack'
import type { Run } from '../runParts/run'
import { summarizeError } from '../state/debugLog'
import type { RunPlan } from './approvedPlan'
import type { Driving } from './driving'
import { learnLesson } from './followUps/lesson'
import type { RecapTails } from './followUps/recapTails'
import { learnSkill } from './followUps/skillDraft'
import { driveToEnd } from './recovery/driveToEnd'
import { askAboutFoundGoal } from './recovery/foundGoal'
import type { ReportTerminal } from './reportTerminal'

type Dependencies = {
  loop: Pick<CuaLoop, 'runCuaLoop' | 'takeNotes'>
  driving: Pick<Driving, 'begin' | 'end'>
  reportTerminal: ReportTerminal
  startRecap: RecapTails['startRecap']
}

/** Drives the plan of a chat to its end or its next card, and then sees to what the run leaves behind. */
export const createRunCua = ({
  loop,
  driving,
  reportTerminal,
  startRecap,
}: Dependencies): RunPlan => {
  const drive = async (run: Run) => {
    await driving.begin()
    try {
      return await driveToEnd(run, loop)
    } finally {
      // All that follows can take minutes.
      await giveDesktopBack(run)
      driving.end()
      await keepNotes(run, loop)
      run.chat.tellOfMessages()
    }
  }

  return async (run) => {
    const end = await drive(run)
    await reportTerminal(run, end)
    if (!end.ok) return end
    if (end.kind === 'done') {
      const { recap, ...done } = end
      await learnSkill(run, done)
      startRecap(run, recap)
      return done
    }
    if (end.kind !== 'message' || !('failureDetail' in end)) return end
    await learnLesson(run, end)
    if (!end.handback) return end
    return (await askAboutFoundGoal(run, end.handbackMessage)) ?? end
  }
}

/** What the user is told when the run's model has not heard their words. */
export const UNREAD =
  'The run ended before I could read your last message. Write it again if it still matters.'

/** Keeps what the user wrote when no segment took it any more, and tells them what nobody has read. */
const keepNotes = async (
  { chat, debug }: Pick<Run, 'chat' | 'debug'>,
  { takeNotes }: Pick<CuaLoop, 'takeNotes'>,
) => {
  try {
    const late = takeNotes(chat.id).filter(({ mode }) => mode !== 'stop')
    for (const { text } of late) await chat.write(text)
    const { plan } = await chat.read()
    const goesOn = plan?.cua?.status === 'awaiting_approval'
    if (!goesOn && (late.length > 0 || plan?.unheard)) await chat.say(UNREAD)
  } catch (error) {
    debug('agent.noteLost', summarizeError(error))
  }
}
