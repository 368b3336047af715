const begun = new Set<string>()

/** Marks the run of a record as one of this process. Its time would not tell, since clocks are set. */
export const noteBegunHere = (runId?: string) => {
  if (runId) begun.add(runId)
}
export const hasBegunHere = (runId: string) => begun.has(runId)
