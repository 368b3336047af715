import type { Drive } from '../drive'
import type { SegmentEnd } from '../segmentResult'
import { RESUME_ETA_SECONDS } from './answerCall'
import { type CardParts, pauseOnCard } from './pause'

/** Lets the user decide whether the run gets another stretch. */
export const askToContinue = async (
  drive: CardParts & Pick<Drive, 'settingsState' | 'debug'>,
  limit: number,
  summary: string,
): Promise<SegmentEnd> => {
  const { chat, plan, settingsState, debug } = drive
  const { autonomousMode } = settingsState
  const { continuations = 0 } = plan
  debug('cua.capPause', { continuations, autonomous: autonomousMode })
  const end = await pauseOnCard(drive, {
    payload: { capContinue: { summary } },
    label: `Step limit reached (${limit}) - continue?`,
    status: autonomousMode ? 'Continuing with a fresh stretch…' : 'Your turn: continue or stop?',
  })
  await chat.postMessage(`I've used my ${limit}-step budget for this stretch.\n\n${summary}`)
  return { ...end, capContinue: { summary, continuations } }
}

/** The next stretch begins with another conversation, which has room for as many pictures again. */
export const continuePastLimit = (
  { plan, addLine, emitStatus, debug }: Pick<Drive, 'plan' | 'addLine' | 'emitStatus' | 'debug'>,
  userNote?: string,
) => {
  plan.continuations = (plan.continuations ?? 0) + 1
  const stretch = plan.continuations + 1
  const withNote = userNote ? ` with your note: ${userNote}` : ''
  const label = `Continuing past the step limit (stretch ${stretch})${withNote}`
  addLine({ kind: 'control', label, status: 'done' })
  debug('cua.capContinued', { stretch, withNote: Boolean(userNote) })
  emitStatus('Continuing where I left off…', RESUME_ETA_SECONDS)
}

/** What the next stretch is told of the one before. */
export const recapOf = (summary: string) =>
  `You are continuing an in-progress run that paused at its action limit. Recap of the previous stretch:\n${summary}\nContinue the plan from where it left off - do not redo work that is already done.`
