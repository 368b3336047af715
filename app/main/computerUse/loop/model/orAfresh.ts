import { isConversationLost } from '../../../modelAccess/modelErrors'
import type { Drive } from '../drive'
import { captureFailed } from '../endings/captureFailed'
import type { SegmentEnd } from '../segmentResult'
import { type Opening, startAfresh } from './freshStart'
import type { Look } from './view'

const LOST_NOTE =
  'You are continuing an in-progress run whose conversation so far was lost. Look at the current screenshot carefully before acting, continue the plan from where it left off, and do not redo work that is already done.'

/** Goes on with the conversation, or begins another one where the provider does not take this one any longer. */
export const orAfresh = async (
  drive: Drive,
  { shot, note = LOST_NOTE, replyOnly }: Opening & { shot: Look | null },
  goOn: () => Promise<void>,
): Promise<SegmentEnd | null> => {
  try {
    await goOn()
    return null
  } catch (error) {
    if (!isConversationLost(error)) throw error
    drive.debug('cua.conversationLost', { status: error.status })
  }
  const seen = shot ?? (await drive.view.look())
  if (!seen.ok) return captureFailed(drive, seen.error)
  await startAfresh(drive, seen, { note, replyOnly })
  return null
}
