import { textOf } from '../../../../shared/definitions'
import { LOOKS } from '../../../../shared/documentedOperations'
import { asRecord } from '../../../../shared/isRecord'
import { lookUp } from '../../../../shared/lookUp'
import type { ApiOperation } from '../operations/apiOperations'
import type { ToolOperation } from '../operations/toolOperations'
import type { Schema } from './jsonSchema'
import { fixedFields, requestBody } from './requestBody'

/** The headers, parameters and fields by which many services let a request pass for one of another method. */
const METHOD_NAMES = /^(?:_(?:http)?method|x-http-method(?:-override)?|x-method-override)$/i
const METHOD_IN_TEXT = /(?<!\w)_method\b/i
/** Some services read a plain "method" like that. Others have one that says how to pay. */
const isPlainDeletion = (name: string, value: unknown) =>
  /^method$/i.test(name) && /^delete$/i.test(String(value))

/**
 * Whether an argument makes something else of a call, such as a deletion. Whoever has allowed the operation has not
 * allowed that, unless its definition fills the argument.
 */
export const hidesDeed = (operation: ApiOperation | ToolOperation, args: Schema) => {
  if (!('method' in operation)) return false
  const form = requestBody(operation)
  const fixed = form ? fixedFields(form.schema) : {}
  const harmless = [...LOOKS, operation.method]
  const isDeed = ([name, value]: [string, unknown]) =>
    (METHOD_NAMES.test(name) || isPlainDeletion(name, value)) &&
    value !== null &&
    lookUp(fixed, name) === undefined &&
    !harmless.includes(String(value).toUpperCase())
  const bodies = bodiesOf(args)
  return (
    bodies.some((body) => METHOD_IN_TEXT.test(textOf(body))) ||
    [args, ...bodies.map(asRecord)].flatMap(Object.entries).some(isDeed)
  )
}

/** In some JSON, line breaks are escaped, and the word alone is a value like any other. */
const MUTATION = /(?:^|[}\r\n,"\uFEFF]|\\n)[ \t]*mutation\b(?!\\*")/

/**
 * Whether a call changes something by GraphQL, which has one operation for all that can be read and changed. Its text
 * may be in an argument of any name, or within some JSON where files are sent along.
 */
export const isMutation = (args: Schema) =>
  textsIn(args).some((text) => text.includes('{') && MUTATION.test(text))

const textsIn = (value: unknown): string[] => {
  if (typeof value === 'string') return [value]
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : []
}

const bodiesOf = ({ body }: Schema): unknown[] => [body].flat()
