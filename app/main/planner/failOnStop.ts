import { unlessAborted } from '../../shared/unlessAborted'
import { stoppedError } from '../modelAccess/modelErrors'
import type { Run } from '../runParts/run'

/** Waits for something slow no longer than until the user stops or adds something. Then it fails, as a request does. */
export const failOnStop = async <Result>(
  { runStop }: Pick<Run['models'], 'runStop'>,
  work: () => Promise<Result>,
) => {
  const signal = runStop.runSignal()
  if (signal?.aborted) throw stoppedError()
  return unlessAborted(signal, work()).catch((error) => {
    throw signal?.aborted ? stoppedError() : error
  })
}
