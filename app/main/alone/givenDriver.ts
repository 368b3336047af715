import type { ComputerUseDriver, CuaDriverOptions } from '../computerUse/drivers/computerUseDriver'
import type {
  ComputerCall,
  FunctionCall,
  NormalizedResponse,
} from '../modelAccess/interfaces/responsesReply'

type GivenReply = Partial<Omit<NormalizedResponse, 'computerCall' | 'functionCalls'>> & {
  computerCall?: (Pick<ComputerCall, 'callId'> & Partial<ComputerCall>) | null
  functionCalls?: Omit<FunctionCall, 'beforeAction'>[] | null
}
type Given<Operation> = Operation extends (args: infer Args) => Promise<unknown>
  ? (args: Args) => Promise<GivenReply>
  : Operation
/** The driver of a script, whose replies say no more than the script is about. */
export type GivenDriver = {
  [Member in keyof ComputerUseDriver]: Given<ComputerUseDriver[Member]>
}

/** Makes a driver's replies whole. */
export const withWholeReplies =
  (makeDriver: (options: CuaDriverOptions) => GivenDriver) =>
  (options: CuaDriverOptions): ComputerUseDriver => {
    const driver = makeDriver(options)
    const { resume } = driver
    return {
      ...driver,
      start: async (args) => completeReply(await driver.start(args)),
      next: async (args) => completeReply(await driver.next(args)),
      resume: resume && (async (args) => completeReply(await resume(args))),
    }
  }

const completeReply = ({ computerCall, ...reply }: GivenReply): NormalizedResponse => {
  const calls = reply.functionCalls ?? (reply.functionCall ? [reply.functionCall] : [])
  const functionCalls = calls.map((call) => ({ beforeAction: 0, ...call }))
  return {
    responseId: null,
    reasoning: [],
    message: '',
    isUnfinished: false,
    raw: null,
    done: !computerCall && functionCalls.length === 0,
    ...reply,
    computerCall: computerCall ? { actions: [], pendingSafetyChecks: [], ...computerCall } : null,
    functionCall: functionCalls[0] ?? null,
    functionCalls,
  }
}
