import { setTimeout as sleep } from 'node:timers/promises'
import { aroundCalls } from '../../shared/aroundCalls'
import { unlessAborted } from '../../shared/unlessAborted'
import type { Run } from './run'

/** How long a run has to end by itself after a Stop. It does so wherever the Stop also ends what it waits for. */
const GRACE_MS = 700
const NEVER = new Promise<never>(() => {})

/**
 * What the work of a run comes to. After a Stop it may still wait for something that does not end with it, such as a
 * keyring whose question nobody answers: then it is left behind, and the answer is null.
 */
export const unlessLeftBehind = async <Result>(
  { models, debug }: Pick<Run, 'models' | 'debug'>,
  working: Promise<Result>,
): Promise<Result | null> => {
  const signal = models.runStop.runSignal()
  try {
    return await unlessAborted(signal, working)
  } catch (error) {
    if (!signal?.aborted) throw error
  }
  const result = await Promise.race([working, sleep(GRACE_MS, null)])
  if (result === null) {
    working.catch(() => {})
    debug('run.leftBehind', {})
  }
  return result
}

type Parts = Pick<Run, 'chat' | 'models'> & { desk: Partial<Run['desk']> }

/** The turn as it looks to work whose run is over: nobody's, whoever has the desktop by then. */
const NOBODYS_TURN = {
  state: () => 'idle',
  abortReason: () => 'idle',
  whenAiActs: async () => 'stopped',
  interruptedBy: () => '',
  isQuitting: () => false,
  whyStopped: () => '',
  noteLook: () => {},
  stop: () => false,
  disarm: () => {},
} satisfies Run['desk']['turn']

/** Lends a run to work that may be left behind. Once the run is over, that work goes no further. */
export const whileLasting = <Given extends Parts>(run: Given, isOver: () => boolean): Given => {
  const lasting = <Part extends object>(
    part: Part,
    afterwards: Record<string, () => unknown> = {},
  ) =>
    aroundCalls(part, ({ name, operation, given }) => {
      if (!isOver()) return operation(...given)
      const late = afterwards[name]
      return late ? late() : NEVER
    })
  const { desk, chat, models } = run
  const { postModelRequest, requestStructuredJson } = models
  return {
    ...run,
    desk: { ...lasting(desk), ...(desk.turn && { turn: lasting(desk.turn, NOBODYS_TURN) }) },
    chat: lasting(chat),
    models: { ...models, ...lasting({ postModelRequest, requestStructuredJson }) },
  }
}
