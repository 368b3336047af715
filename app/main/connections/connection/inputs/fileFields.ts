import { textOf } from '../../../../shared/definitions'
import { asRecord } from '../../../../shared/isRecord'
import type { ApiOperation } from '../operations/apiOperations'
import type { ToolOperation } from '../operations/toolOperations'
import { propertiesOf, type Schema, shapesOf } from './jsonSchema'
import { hasFields, requestBody } from './requestBody'

/** A field of the body whose value is the contents of a file, or of several. */
export type FileField = {
  name: string
  /** Text within the body, or a part of its own in a multipart body. */
  as: 'base64' | 'part'
  many: boolean
}

const MULTIPART = 'multipart/form-data'

export const fileFields = (operation: Pick<ApiOperation, 'body'>): FileField[] => {
  const body = requestBody(operation)
  if (!body) return []
  const isMultipart = body.mediaType === MULTIPART
  return [...new Map(fieldsIn(body.schema))].flatMap(([name, field]) => {
    const file = fileIn(field, isMultipart)
    return file ? [{ name, ...file }] : []
  })
}

/** The fields given for an upload form whose definition does not name them. No file can be sent in them. */
export const unnamedFields = (operation: Pick<ApiOperation, 'body'>, given: Schema) => {
  const body = requestBody(operation)
  if (body?.mediaType !== MULTIPART) return []
  const named = new Map(fieldsIn(body.schema))
  return Object.entries(given).filter(([name]) => !named.has(name))
}

/** The fields of a body, whichever of its shapes has them. */
const fieldsIn = (schema: Schema): [name: string, field: unknown][] => [
  ...Object.entries(propertiesOf(schema)),
  ...shapesOf(schema).flatMap(fieldsIn),
]

/** How a value carries the contents of files. Null where it does not, or may be a text as well. */
const fileIn = (value: unknown, isMultipart: boolean): Omit<FileField, 'name'> | null => {
  const schema = asRecord(value)
  const as = fileEncoding(schema, isMultipart)
  if (as) return { as, many: false }
  if ([schema.type].flat().includes('array')) {
    const item = fileIn(schema.items, isMultipart)
    return item && { ...item, many: true }
  }
  const shapes = shapesOf(schema).filter(({ type }) => type !== 'null')
  const files = shapes.map((shape) => fileIn(shape, isMultipart)).filter((file) => file !== null)
  const [first] = files
  if (!first || (!schema.allOf && files.length < shapes.length)) return null
  return { ...first, many: files.some(({ many }) => many) }
}

/** Whether the whole body is the contents of a file. */
export const isFileBody = (operation: Pick<ApiOperation, 'body'>) => {
  const body = requestBody(operation)
  return body !== null && !hasFields(body.mediaType) && fileIn(body.schema, true)?.as === 'part'
}

/** Whether a call with these arguments sends the contents of one of the user's files. */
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
