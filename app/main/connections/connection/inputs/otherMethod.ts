import { asRecord } from '../../../../shared/isRecord'
import { lookUp } from '../../../../shared/lookUp'
import type { ApiOperation } from '../operations/apiOperations'
import type { ToolOperation } from '../operations/toolOperations'
import type { Schema } from './jsonSchema'
import { fixedFields, requestBody } from './requestBody'

/** The headers, parameters and fields by which many services let a request pass for one of another method. */
const NAMES = /^(?:_method|x-http-method(?:-override)?|x-method-override)$/i
const IN_TEXT = /_method\b/i

/** Whether a call asks to be taken for one of another method, such as a deletion, unless its definition says so itself. */
export const asksForOtherMethod = (operation: ApiOperation | ToolOperation, args: Schema) => {
  if (!('method' in operation)) return false
  const { body } = args
  if (typeof body === 'string' && IN_TEXT.test(body)) return true
  const form = requestBody(operation)
  const fixed = form ? fixedFields(form.schema) : {}
  const harmless = ['GET', 'HEAD', operation.method]
  const asksFor = ([name, value]: [string, unknown]) =>
    NAMES.test(name) &&
    lookUp(fixed, name) === undefined &&
    !harmless.includes(String(value ?? operation.method).toUpperCase())
  return [args, asRecord(body)].flatMap(Object.entries).some(asksFor)
}
