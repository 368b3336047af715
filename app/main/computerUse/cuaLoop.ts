import { createCuaLoop } from './loop/cuaLoop'

// For tools and tests that drive a run without the program around it, or that ask for one of its rules: they find it all
// here, wherever it is kept.
const { runCuaLoop, addLiveNote, releaseRun } = createCuaLoop()

export { isOutOfCredits } from '../modelAccess/modelErrors'
export { MAX_REPLANS } from '../planner/replanRemaining'
export { isPauseLabel } from './loop/cards/stopped'
export { userActionChoices } from './loop/cards/userAction'
export { markAllStepsDone } from './loop/endings/done'
export { MAX_AUTO_CONTINUATIONS, MAX_TURNS } from './loop/endings/turnLimit'
export { amendmentsBlock } from './loop/model/describeRun'
export { canEscalate, escalateTier, runTier, usesAnthropicDriver } from './loop/model/runTier'
export { STALL_LIMIT } from './loop/replies/stuckWatch'
export { BACKOFF_MS, backoffAtTop, backoffMs, sizeWaits } from './loop/replies/waitBackOff'
export { describeFunctionCall } from './tools/osTools'
export { addLiveNote, releaseRun, runCuaLoop }
