import { textOf } from '../../../../shared/definitions'
import { asRecord } from '../../../../shared/isRecord'
import { lookUp } from '../../../../shared/lookUp'
import type { ApiOperation } from '../operations/apiOperations'
import type { ToolOperation } from '../operations/toolOperations'
import type { Schema } from './jsonSchema'
import { fixedFields, requestBody } from './requestBody'

/** The headers, parameters and fields by which many services let a request pass for one of another method. */
const METHOD_NAMES = /^(?:_method|x-http-method(?:-override)?|x-method-override)$/i
const METHOD_IN_TEXT = /(?<!\w)_method\b/i
/** GraphQL has one operation for all that can be read and changed. */
const MUTATION = /(?:^|[}\r\n,\uFEFF])[ \t]*mutation\b/

/**
 * Whether it is an argument that makes a call a deletion, say, or any other change. Whoever has allowed the operation has
 * allowed none of that, unless its definition fills the argument.
 */
export const hidesDeed = (operation: ApiOperation | ToolOperation, args: Schema) => {
  if (!('method' in operation)) return false
  const form = requestBody(operation)
  const fixed = form ? fixedFields(form.schema) : {}
  const harmless = ['GET', 'HEAD', operation.method]
  const isDeed = ([name, value]: [string, unknown]) => {
    if (value === null || lookUp(fixed, name) !== undefined) return false
    if (name === 'query') return isMutation(value)
    return METHOD_NAMES.test(name) && !harmless.includes(String(value).toUpperCase())
  }
  const bodies = [args.body].flat()
  return (
    bodies.some((body) => isMutation(body) || METHOD_IN_TEXT.test(textOf(body))) ||
    [args, ...bodies.map(asRecord)].flatMap(Object.entries).some(isDeed)
  )
}

const isMutation = (value: unknown) => textOf(value).includes('{') && MUTATION.test(textOf(value))
