import type { Drive } from '../drive'
import { liveNotesText, noteHeard } from '../liveNotes'
import type { SegmentEnd } from '../segmentResult'
import { askQuietly } from './recap'

const ASK =
  'The run is over by now, and nothing more will be done in it. Answer the user in one to three short sentences in plain words. If they asked for more, say that it is not done, and that they can ask for it now.'

/** Answers what the user wrote while the run came to its end: no later request of it would tell the model. */
export const answerUnheard = async (drive: Drive, { kind }: SegmentEnd) => {
  const { plan, chat } = drive
  if (!plan.unheard || (kind !== 'done' && kind !== 'message')) return
  const words = liveNotesText(plan.unheard)
  const answer = await askQuietly(drive, 'unheard', `${words}\n\n${ASK}`)
  if (!answer) return
  noteHeard(drive)
  await chat.postMessage(answer)
}
