const begun = new Map<string, number>()

/** Marks the run of a record as one of this process. Its time would not tell, since clocks are set. */
export const noteBegunHere = (runId?: string) => {
  if (runId) begun.set(runId, Date.now())
}
/** When the run began, or undefined for one of another process. Its record has the time at which it was planned. */
export const begunHereAt = (runId: string) => begun.get(runId)
