import { joinGiven } from '../../../shared/joinGiven'
import type { Drive } from './drive'
import { captureFailed } from './endings/captureFailed'
import { keepUnheard, liveNotesText, noteHeard } from './liveNotes'
import { orAfresh } from './model/orAfresh'
import type { Acted } from './model/talk'
import { type Look, otherDisplayNote } from './model/view'
import type { SegmentEnd } from './segmentResult'

/** Tells a model what became of its actions. One provider answers them with a picture alone. */
const UNDONE: Record<Acted, string> = {
  nothing:
    'The computer actions of your last reply were NOT carried out: do what is still needed of them.',
  'a part':
    'The computer actions of your last reply were cut short: do what is still needed of them.',
  all: '',
}
const CARRY_ON_NOTE = 'Now carry on with the run, following what the user said.'

type News = {
  /** What happened since the model's newest reply. */
  note?: string
  /** What the user wrote, where `note` or the answer to a call tells it. The model answers it in words first. */
  userNote?: string
}

/** Lets the model go on with the screen as it is now, after the user had their turn or a card was answered. */
export const carryOn = async (
  drive: Drive,
  { note, userNote }: News = {},
): Promise<SegmentEnd | null> => {
  const { asking, talk, view, focus, plan } = drive
  const shot = await view.look()
  if (!shot.ok) return captureFailed(drive, shot.error)
  const { unheard } = plan
  const isAsked = Boolean(userNote || unheard)
  const news = joinGiven([
    note,
    talk.canResume() && UNDONE[talk.acted()],
    unheard && liveNotesText(unheard),
    noteOtherDisplay(drive, shot),
  ])
  const opening = { note: news, replyOnly: isAsked }
  if (talk.canResume()) {
    await orAfresh(drive, { shot, ...opening }, () => talk.resume({ ...shot.picture, ...opening }))
  } else await talk.begin(shot, opening)
  // The user may have put the keyboard anywhere, and what the model types next is for what it sees there.
  focus.activeApp = null
  focus.lastActionWasClick = false
  if (asking.cut()) {
    if (userNote) keepUnheard(plan, [userNote])
    return null
  }
  if (unheard) noteHeard(drive)
  return isAsked ? passOnAnswer(drive) : null
}

const noteOtherDisplay = (
  { addLine, debug }: Pick<Drive, 'addLine' | 'debug'>,
  { otherDisplay }: Look,
) => {
  if (!otherDisplay) return null
  const { displayId, displayCount } = otherDisplay
  debug('cua.displayChanged', { displayId, displayCount })
  const label = 'Now on another screen (you moved the overlay)'
  addLine({ kind: 'control', label, status: 'done' })
  return otherDisplayNote(otherDisplay)
}

/** The user reads the answer whatever they did meanwhile. */
const passOnAnswer = async (drive: Drive): Promise<SegmentEnd | null> => {
  const { chat, talk, desk, debug } = drive
  const answer = talk.reply()?.message.trim() ?? ''
  debug('cua.replied', { chars: answer.length })
  if (answer) await chat.postMessage(answer)
  if (desk.turn.state() !== 'ai') return null
  return orAfresh(drive, { shot: null }, () => talk.next({ userText: CARRY_ON_NOTE }))
}
