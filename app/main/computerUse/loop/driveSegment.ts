import { isLook } from '../../modelAccess/interfaces/cuaAction'
import type { ComputerCall, NormalizedResponse } from '../../modelAccess/interfaces/responsesReply'
import { askForConnection } from './cards/connection'
import { askForApproval } from './cards/safetyChecks'
import type { Drive } from './drive'
import { endAtTurnLimit, MAX_TURNS } from './endings/turnLimit'
import { carryOnAfterUser, humanTurn } from './humanTurn'
import { enterSegment } from './opening/enter'
import type { PreLaunch } from './opening/preLaunch'
import { runComputerCall } from './replies/computerCall'
import { answerCalls } from './replies/functionCalls'
import { mixedCalls } from './replies/mixedReply'
import { modelStopped } from './replies/modelStopped'
import type { SegmentEnd } from './segmentResult'
import { type Next, tellModel } from './tellModel'

/** Handles one reply of the model after another, until the segment ends. */
export const driveSegment = async (
  drive: Drive,
  preLaunch: Promise<PreLaunch> | null,
): Promise<SegmentEnd> => {
  const end = await enterSegment(drive, preLaunch)
  if (end) return end
  // However many replies it took, a model that says it is done is heard.
  for (let replies = 1; replies <= MAX_TURNS || drive.talk.reply()?.done; replies++) {
    drive.progress.replies = replies
    const end = await handleNewestReply(drive)
    if (end) return end
  }
  drive.debug('cua.capReached', { turns: MAX_TURNS })
  return (mayGoOn(drive) ? null : await humanTurn(drive, 'cap')) ?? endAtTurnLimit(drive)
}

/** Null when the model has been told something, and its next reply is there. */
const handleNewestReply = async (drive: Drive): Promise<SegmentEnd | null> => {
  const reply = drive.talk.reply()
  if (!reply || !mayGoOn(drive)) return humanTurn(drive, 'turn')
  await passOnWords(drive, reply)
  // The model replied before it knew what the user wrote.
  if (drive.liveNotes.isWaiting() || drive.plan.unheard) return carryOnAfterUser(drive)
  const next = await doWhatItAsks(drive, reply)
  return 'tell' in next ? tellModel(drive, next.tell) : next.end
}
const mayGoOn = ({ desk, talk }: Pick<Drive, 'desk' | 'talk'>) =>
  desk.turn.abortReason() === null && talk.hasNextMove()

const passOnWords = async (
  { chat, finalWords, addLine }: Pick<Drive, 'chat' | 'finalWords' | 'addLine'>,
  reply: NormalizedResponse,
) => {
  for (const label of reply.reasoning) addLine({ kind: 'reason', label, status: 'done' })
  for (const words of finalWords.take(reply)) await chat.sayOnce(words)
}

const doWhatItAsks = async (drive: Drive, reply: NormalizedResponse): Promise<Next> => {
  const { functionCalls, computerCall } = reply
  const pause =
    (await askForApproval(drive, computerCall)) ?? (await askForConnection(drive, functionCalls))
  if (pause) return { end: pause }
  const mixed = mixedCalls(reply)
  if (functionCalls.length > mixed.length) return answerCalls(drive, reply)
  if (!computerCall) return modelStopped(drive, reply)
  if (await wouldActElsewhere(drive, computerCall)) return lookFirst(drive, computerCall)
  return runComputerCall(drive, computerCall, mixed)
}

/**
 * Whether a reply's first action would reach a program that has come up since the model saw the screen: one with a
 * question, or one that has opened so slowly that the model clicks again. For keys, an application that the run has
 * opened is brought back first.
 */
const wouldActElsewhere = async (
  { focus, view }: Pick<Drive, 'focus' | 'view'>,
  { actions }: ComputerCall,
) => {
  const first = actions.find((action) => !isLook(action) && action.type !== 'zoom')
  if (!first) return false
  const isBroughtBack = focus.activeApp !== null && ['type', 'keypress'].includes(first.type)
  return !isBroughtBack && view.isOvertaken()
}
const lookFirst = ({ focus }: Pick<Drive, 'focus'>, { callId }: ComputerCall): Next => {
  // The field that was clicked last may no longer have the keyboard.
  focus.lastActionWasClick = false
  const failure = { actionIndex: 0, error: OVERTAKEN }
  return {
    tell: { place: 'batch', computerCall: { callId, outcome: { failure, aborted: false } } },
  }
}
const OVERTAKEN =
  'Another program has come to the front since you last saw the screen: nothing was done. Look at the current screenshot carefully before acting.'
