import type { Trial } from '../../../shared/records/connections'
import { plainLine } from '../../projects/projectNames'
import type { Connection } from '../connection/connection'
import type { Operation } from '../connection/inputs/operationInputs'

/** How a call went. Nothing is known of one that was not sent but why. */
export type CallResult = {
  ok: boolean
  /** What was called: "Todo.add_task". */
  label: string
  /** What the model is told, whatever happened. */
  output: string
  /** Null where a web API gave no answer. */
  status?: number | null
  ms?: number
  /** The length of the answer. */
  bytes?: number
  stopped?: boolean
  /** The user has to give a key or to sign in first. */
  needsKey?: true
  /** The service may have done it, although nobody has said so. */
  isInDoubt?: true
  /** Why it failed, in a phrase for the user. Of a web API that has answered, the status tells. */
  reason?: string
  /** What the answer holds instead of data, although the status says that all is well. */
  instead?: Trial['instead']
}

export const callLabel = ({ name }: Pick<Connection, 'name'>, { id }: Pick<Operation, 'id'>) =>
  `${name}.${id}`

export const notCalled = (label: string, reason: string): CallResult => ({
  ok: false,
  label,
  // Definitions, which other accounts write too, have chosen some of the names in it.
  output: plainLine(`Error: ${label} was not called - ${reason}`),
})
