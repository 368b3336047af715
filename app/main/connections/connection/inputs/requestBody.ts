import { asRecord, isRecord } from '../../../../shared/isRecord'
import type { ApiOperation } from '../operations/apiOperations'
import { propertiesOf, type Schema } from './jsonSchema'

/** The form in which the program sends a body: the first that it can write. Null when an operation has none. */
export const requestBody = ({ body }: Pick<ApiOperation, 'body'>) => {
  if (!body) return null
  const forms = Object.entries(asRecord(body.content))
  const [named, form] = forms.find(isWritable) ?? forms[0] ?? []
  const { schema, encoding } = asRecord(form)
  const isAny = ANY.includes(named ?? '') && asRecord(schema).format !== 'binary'
  const mediaType = named === undefined || isAny ? 'application/json' : (formType(named) ?? named)
  return {
    mediaType,
    schema: isRecord(schema) ? schema : contentOf(mediaType),
    /** How single fields of a form are written. */
    encoding: asRecord(encoding),
  }
}

export type RequestBody = NonNullable<ReturnType<typeof requestBody>>

/** Whether the program can write a body as a form describes it: a record only as JSON, or field by field. */
const isWritable = ([mediaType, form]: [mediaType: string, form: unknown]) => {
  if (asRecord(asRecord(form).schema).type !== 'object') return !isXml(mediaType)
  // Kubernetes calls this a record, too, and takes only a list of changes.
  if (mediaType.startsWith('application/json-patch+json')) return false
  return ANY.includes(mediaType) || hasFields(formType(mediaType) ?? mediaType)
}

/** Names for several types, which no request can have. */
const ANY = ['*/*', 'application/*', 'application/*+json']

const FORM_TYPES = ['multipart/form-data', 'application/x-www-form-urlencoded']

/** The type of a form, in whatever case it is written, and without a character set behind it. */
const formType = (mediaType: string) => {
  const [type = ''] = mediaType.split(';')
  return FORM_TYPES.find((known) => known === type.trim().toLowerCase())
}

const isXml = (mediaType: string) => /[/+]xml\b/i.test(mediaType)

export const isJson = (mediaType: string) => /[/+]json\b/i.test(mediaType)

/** Whether a body has fields, each of which the model fills by itself. */
export const hasFields = (mediaType: string) => isJson(mediaType) || FORM_TYPES.includes(mediaType)

/** The schema of a body that the definition does not describe. */
const contentOf = (mediaType: string): Schema => {
  if (hasFields(mediaType)) return { type: 'object' }
  const isText = mediaType.startsWith('text/') || isXml(mediaType)
  return { type: 'string', ...(!isText && { format: 'binary' }) }
}

/** Fields with only one value, by which some services tell operations apart. The program fills them. */
export const fixedFields = (schema: Schema): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(propertiesOf(schema)).flatMap(([name, field]) =>
      isRecord(field) && 'const' in field ? [[name, field.const]] : [],
    ),
  )
