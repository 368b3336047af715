import type { Run } from '../../runParts/run'

const LEARNING_SECONDS = 6

/** The user has read how the run went, and would wonder what is still to be thought about. */
export const tellOfLearning = ({ emitStatus }: Pick<Run, 'emitStatus'>) =>
  emitStatus('Noting what I learned…', LEARNING_SECONDS)
