import type { ComputerCall, FunctionCall } from '../../../modelAccess/interfaces/responsesReply'
import type { Drive } from '../drive'
import type { Next } from '../tellModel'
import { type BatchParts, runBatch } from './batch'
import { runInOrder } from './mixedReply'

type Parts = BatchParts & Pick<Drive, 'tools' | 'waitBackOff'>

/** Does what the model wants with mouse and keyboard, and the calls that belong to it. */
export const runComputerCall = async (
  drive: Parts,
  call: ComputerCall,
  calls: FunctionCall[],
): Promise<Next> => {
  const { callId, actions } = call
  const { news, outcome, mayStall } =
    calls.length > 0 ? await runMixed(drive, call, calls) : await runPlain(drive, call)
  return {
    tell: {
      place: 'batch',
      news,
      computerCall: {
        callId,
        outcome,
        // A closer look leaves the screen as it is.
        watched: { actions, mayStall: mayStall && actions.every(({ type }) => type !== 'zoom') },
      },
    },
  }
}

const runMixed = async (drive: Parts, call: ComputerCall, calls: FunctionCall[]) => {
  drive.waitBackOff.reset()
  return { ...(await runInOrder(drive, call, calls)), mayStall: true }
}

const runPlain = async (drive: Parts, call: ComputerCall) => {
  const { actions, waitMs, mayStall } = drive.waitBackOff.size(call.actions)
  return { news: [], outcome: await runBatch(drive, actions, { waitMs }), mayStall }
}
