import { isConversationLost } from '../../../modelAccess/modelErrors'
import type { Drive } from '../drive'
import { captureFailed } from '../endings/captureFailed'
import type { SegmentEnd } from '../segmentResult'
import type { Opening } from './talk'
import type { Look } from './view'

const LOST_NOTE =
  'You are continuing an in-progress run whose conversation so far was lost. Look at the current screenshot carefully before acting, continue the plan from where it left off, and do not redo work that is already done.'

/** Goes on with the conversation, or begins another one where the provider does not take this one any longer. */
export const orAfresh = async (
  drive: Pick<Drive, 'talk' | 'view' | 'chat' | 'plan' | 'save' | 'debug'>,
  { shot, note, replyOnly }: Opening & { shot: Look | null },
  goOn: () => Promise<void>,
): Promise<SegmentEnd | null> => {
  const { talk, view, debug } = drive
  try {
    await goOn()
    return null
  } catch (error) {
    if (!isConversationLost(error) || talk.isReplacement()) throw error
    debug('cua.conversationLost', { status: error.status })
  }
  const seen = shot ?? (await view.look())
  if (!seen.ok) return captureFailed(drive, seen.error)
  await talk.begin(seen, { note: note || LOST_NOTE, replyOnly, replaces: true })
  return null
}
