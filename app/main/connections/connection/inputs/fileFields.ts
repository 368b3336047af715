import { textOf } from '../../../../shared/definitions'
import { asRecord } from '../../../../shared/isRecord'
import type { ApiOperation } from '../operations/apiOperations'
import type { ToolOperation } from '../operations/toolOperations'
import { propertiesOf, type Schema } from './jsonSchema'
import { hasFields, requestBody } from './requestBody'

/** A field of the body whose value is the contents of a file, or of several. */
export type FileField = {
  name: string
  /** Text within the body, or a part of its own in a multipart body. */
  as: 'base64' | 'part'
  many: boolean
}

export const fileFields = (operation: Pick<ApiOperation, 'body'>): FileField[] => {
  const body = requestBody(operation)
  if (!body) return []
  const isMultipart = body.mediaType === 'multipart/form-data'
  return Object.entries(propertiesOf(body.schema)).flatMap(([name, field]) => {
    const own = fileEncoding(field, isMultipart)
    const { type, items } = asRecord(field)
    const as = own ?? (type === 'array' ? fileEncoding(items, isMultipart) : null)
    return as ? [{ name, as, many: !own }] : []
  })
}

/** Whether the whole body is the contents of a file. */
export const isFileBody = (operation: Pick<ApiOperation, 'body'>) => {
  const body = requestBody(operation)
  return body !== null && !hasFields(body.mediaType) && fileEncoding(body.schema, true) === 'part'
}

/** Whether a call with these arguments sends what a file of the user holds. */
export const carriesFile = (operation: ApiOperation | ToolOperation, { body }: Schema) =>
  'body' in operation &&
  body !== undefined &&
  (isFileBody(operation) ||
    fileFields(operation).some(({ name }) => Object.hasOwn(asRecord(body), name)))

/** How a field carries a file, in the spellings of OpenAPI 3.0 and 3.1. Null when it carries none. */
const fileEncoding = (schema: unknown, isMultipart: boolean) => {
  const { format, contentEncoding, contentMediaType } = asRecord(schema)
  if (format === 'byte' || textOf(contentEncoding).toLowerCase() === 'base64') return 'base64'
  const isBinary = format === 'binary' || typeof contentMediaType === 'string'
  return isMultipart && isBinary ? 'part' : null
}
