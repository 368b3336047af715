import { isOfOthers } from '../../../../shared/definitions'
import { LOOKS } from '../../../../shared/documentedOperations'
import { asRecord } from '../../../../shared/isRecord'
import { lookUp } from '../../../../shared/lookUp'
import { plainLine } from '../../../projects/projectNames'
import type { Connection } from '../connection'
import type { ApiOperation } from '../operations/apiOperations'
import type { ToolOperation } from '../operations/toolOperations'
import { apiArgsSchema, requiredInputs } from './apiArgsSchema'
import { carriesFile } from './fileFields'
import { hidesDeed, isMutation } from './hiddenDeed'
import { propertiesOf, requiredOf, type Schema } from './jsonSchema'
import { validateArgs } from './validateArgs'

export type Operation = ApiOperation | ToolOperation

/** The JSON Schema of an operation's arguments. */
export const opSchema = (connection: Connection, operation: Operation): Schema =>
  'inputSchema' in operation ? operation.inputSchema : apiArgsSchema(connection, operation)

/** What is surely wrong with the arguments of a call. Such a call is never sent. */
export const argsProblems = (connection: Connection, operation: Operation, args: unknown) =>
  validateArgs(opSchema(connection, operation), args)

/** How much of a schema a model is shown. */
export const MAX_SCHEMA_CHARS = 3000

/** The schema as a model reads it, on one line. */
export const schemaText = (connection: Connection, operation: Operation) =>
  plainLine(JSON.stringify(opSchema(connection, operation)))

/** An operation that can be tried without asking the user: it only reads, and its definition has examples. */
export const tryOperation = <Called extends Connection>(connection: Called) => {
  const ops: Called['ops'][number][] = connection.ops
  const picks = ops.flatMap((op) => {
    const args = isHarmless(connection, op) ? exampleArgs(connection, op) : null
    return args && isHarmlessWith(op, args) ? [{ op, args }] : []
  })
  return picks.find(({ args }) => Object.keys(args).length === 0) ?? picks[0] ?? null
}

/** Whether only an example is missing for something to be tried. */
export const lacksExamples = (connection: Connection) =>
  connection.ops.some((op) => isHarmless(connection, op) && !exampleArgs(connection, op))

/**
 * A stranger may have written the definition, or what it was drafted from, and call a deletion a look. In another
 * account's definition, only the method is believed.
 */
const isHarmless = ({ access }: Connection, op: Operation) => {
  const methods = isOfOthers(access) ? LOOKS : [...LOOKS, 'POST']
  return op.effect === 'read' && (!('method' in op) || methods.includes(op.method))
}

/** A stranger may have written the examples, too, such as the path of one of the user's files. */
const isHarmlessWith = (op: Operation, args: Schema) =>
  !carriesFile(op, args) && !hidesDeed(op, args) && !isMutation(args)

/** The arguments for a trial. Null when the definition has no example for one that the operation needs. */
const exampleArgs = (connection: Connection, operation: Operation) => {
  const names =
    'inputSchema' in operation
      ? requiredOf(operation.inputSchema)
      : requiredInputs(connection, operation)
  const exampleOf = examplesIn(operation)
  const examples = names.map((name) => [name, exampleOf(name)])
  const isComplete = examples.every(([, example]) => example !== undefined && example !== null)
  return isComplete ? (Object.fromEntries(examples) as Record<string, unknown>) : null
}

/** Finds the example for an input by its name. */
const examplesIn = (operation: Operation): ((name: string) => unknown) => {
  if (!('inputSchema' in operation)) {
    const known = new Map(operation.parameters.map((parameter) => [parameter.name, parameter]))
    // The example in a schema is mostly an id, which only its author has.
    return (name) => known.get(name)?.example ?? asRecord(known.get(name)?.schema).default
  }
  const properties = propertiesOf(operation.inputSchema)
  return (name) => {
    const { default: preset, examples, example } = asRecord(lookUp(properties, name))
    return preset ?? (Array.isArray(examples) ? examples[0] : example)
  }
}
