import type { Drive } from '../drive'
import { liveNotesText } from '../liveNotes'
import type { SegmentEnd } from '../segmentResult'
import { askQuietly } from './recap'

const ASK =
  'The run is over by now, and nothing more will be done in it. Answer the user in one to three short sentences in plain words. If they asked for more, say that it is not done, and that they can ask for it now.'

/** Answers what the user wrote while the run came to its end: no later request of it would tell the model. */
export const answerLastWords = async (drive: Drive, { kind }: SegmentEnd) => {
  const { talk, chat } = drive
  const words = talk.unheard()
  if (words.length === 0 || (kind !== 'done' && kind !== 'message')) return
  const answer = await askQuietly(drive, 'lastWords', `${liveNotesText(words)}\n\n${ASK}`)
  if (!answer) return
  talk.noteHeard()
  await chat.postMessage(answer)
}
