import { movesPointer } from '../../input/calibration'
import type { InputAction } from '../../input/inputAction'
import type { InputController, SeenScreen } from '../../input/inputController'
import { createTurnCheck, RunAborted, type TurnTaking } from '../../input/turnTaking'
import type { BatchOptions, BatchResult } from '../../runParts/desk'
import { summarizeError } from '../../state/debugLog'
import { createModelTextLog } from '../../state/secretPatterns'
import { createBatchGates, type GateDependencies, type GateOptions } from './batchGates'
import { plan, type SettleSpan, settle } from './screenSettle'

type PreparedContext = { ok: true } & SeenScreen & {
    /** The display has changed since its picture was taken. */
    isOutdated?: boolean
  }
type Dependencies = Omit<GateDependencies, 'assertTurn'> & {
  input: Pick<InputController, 'runActions'>
  turn: Pick<TurnTaking, 'state' | 'wait'>
  screenSettle?: { plan: typeof plan; settle: typeof settle }
  prepareActionContext: (
    conversationId: string,
    options: { calibrate: boolean },
  ) => Promise<PreparedContext | { ok: false; error: string }>
  /** Answers a small picture of the screen, or null when there is none. */
  probeScreen: () => Promise<Uint8Array | null>
}

export type CuaExecutor = ReturnType<typeof createCuaExecutor>

/** Carries out on the desktop what a model asks for, and waits until the screen shows it. */
export const createCuaExecutor = ({
  platform = process.platform,
  windowManager,
  monitor,
  input,
  screenSettle = { plan, settle },
  turn,
  getMainWindow,
  prepareActionContext,
  probeScreen,
  debug,
}: Dependencies) => {
  const assertTurn = createTurnCheck({
    abortReason: () => {
      const state = turn.state()
      return state === 'ai' ? null : state
    },
  })
  const gates = createBatchGates({
    platform,
    windowManager: {
      ...windowManager,
      // A window that cannot be read counts as none.
      nativeActiveWindow: () => windowManager.nativeActiveWindow().catch(() => null),
    },
    monitor,
    getMainWindow,
    assertTurn,
    debug: createModelTextLog(debug),
  })
  let lastProbeMs: number | undefined

  const settleScreen = async ({ floorMs, ceilingMs }: SettleSpan) => {
    const outcome = await screenSettle.settle({
      floorMs,
      ceilingMs,
      // The actions are done by then: told of a failure, the model would do them again.
      probe: () => probeScreen().catch(() => null),
      probeMs: lastProbeMs,
      wait: turn.wait,
      active: () => turn.state() === 'ai',
    })
    lastProbeMs = outcome.probeMs
    debug('cua.settle', { floorMs, ...outcome })
  }

  const prepare = async (conversationId: string, actions: InputAction[], options?: GateOptions) => {
    const calibrate = movesPointer(actions)
    const context = await prepareActionContext(conversationId, { calibrate })
    if (!context.ok) return context
    if (calibrate && context.isOutdated) return { ok: false as const, error: OUTDATED }
    return (await gates.refuse(actions, options)) ?? context
  }

  /** The positions are pixels of the chat's newest screenshot. */
  const runCuaActions = async (
    conversationId: string,
    actions: InputAction[],
    { assertTarget, ...options }: BatchOptions = {},
  ): Promise<BatchResult> => {
    const prepared = await prepare(conversationId, actions, options).catch((error) => {
      // The user may have taken over while the pointer was measured, or a window brought forward.
      if (error instanceof RunAborted) return asFailure(error)
      throw error
    })
    if (!prepared.ok) return prepared

    const { geometry, calibration } = prepared
    const watched = probesSettle(platform)
    const settling = watched ? screenSettle.plan(actions) : null
    try {
      const how = { geometry, calibration, assertTarget, platform, postActionWait: !watched }
      const log = await input.runActions(settling?.actions ?? actions, how)
      if (settling) await settleScreen(settling)
      return { ok: true, log }
    } catch (error) {
      return asFailure(error)
    }
  }

  return { runCuaActions, settleScreen }
}

const OUTDATED =
  'Not done: the screen has another size or place since your last screenshot. Look at the new one.'

/**
 * Whether the screen is looked at after a batch. On Windows that would hold up the echo of the batch's own
 * input, which would then count as the user's.
 */
export const probesSettle = (platform: string) => platform !== 'win32'

const asFailure = (error: unknown) => ({
  ok: false as const,
  error: summarizeError(error).message,
  failedIndex: failedIndexOf(error),
  ...(error instanceof RunAborted && { aborted: error.aborted }),
})
const failedIndexOf = (error: unknown) => {
  const isStamped = typeof error === 'object' && error !== null && 'failedIndex' in error
  return isStamped && typeof error.failedIndex === 'number' ? error.failedIndex : 0
}
