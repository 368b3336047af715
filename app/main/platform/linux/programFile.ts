import { readlinkSync } from 'node:fs'

/** The file of the program that runs in a process. */
export const programFile = (processId: number) => {
  try {
    return readlinkSync(`/proc/${processId}/exe`)
  } catch {
    // The process has ended, or is another user's.
    return undefined
  }
}
