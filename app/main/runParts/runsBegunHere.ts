const begun = new Map<string, number>()

/** Notes that a run has begun in this process. The time in its record does not tell that: clocks can be set. */
export const noteBegunHere = (runId?: string) => {
  if (runId) begun.set(runId, Date.now())
}
/** When the run began, or undefined for one of another process. Its record has the time at which it was planned. */
export const begunHereAt = (runId: string) => begun.get(runId)
