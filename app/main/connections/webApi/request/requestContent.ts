import { LOOKS } from '../../../../shared/documentedOperations'
import { asRecord, isRecord } from '../../../../shared/isRecord'
import { lookUp } from '../../../../shared/lookUp'
import type { Auth } from '../../connection/auth'
import { fixedFields, requestBody } from '../../connection/inputs/requestBody'
import type { ApiOperation } from '../../connection/operations/apiOperations'
import { encodeBody } from './encodeBody'

type Fields = Record<string, unknown>
type RequestContent = { mediaType: string; body: string | FormData | File | null }

/** The body that a model gave, with all that the program fills itself. */
export const requestContent = (
  { auth, authParam }: Auth,
  operation: Pick<ApiOperation, 'body' | 'method'>,
  args: Fields,
  key: string | null,
): RequestContent | { error: string } => {
  const { method } = operation
  const hasBody = !LOOKS.includes(method)
  const form = requestBody(operation)
  const { mediaType, encoding } = form ?? { mediaType: 'application/json', encoding: {} }
  const encoded = (content: unknown) => ({
    mediaType,
    body: encodeBody(content, { mediaType, encoding }),
  })
  // Without a body, an argument of this name is for a parameter.
  const filled = form ? withFixed(lookUp(args, 'body') ?? null, fixedFields(form.schema)) : null
  // A body without fields is sent only where the service must have one.
  const given = isBlank(filled) && operation.body?.required !== true ? null : filled

  if (auth !== 'body' || !authParam || key === null) {
    if (given === null) return { mediaType, body: null }
    if (!hasBody) return { error: `a ${method} request cannot have a body` }
    return encoded(given)
  }
  if (!hasBody) {
    return {
      error: `the key goes in the request body, which a ${method} request does not have`,
    }
  }
  const fields = given ?? {}
  if (!isRecord(fields) || fields instanceof File)
    return { error: 'the body must be an object, since the key goes in it' }
  const path = authParam.split('.')
  return path.reduce<unknown>(member, fields) === undefined
    ? encoded(withMember(fields, path, key))
    : { error: `${authParam} is where the key goes and cannot be set` }
}

/** The body with its fixed fields. Null where there is none. */
const withFixed = (given: unknown, fixed: Fields) => {
  if (given !== null && (!isRecord(given) || given instanceof File)) return given
  const fields = { ...given, ...fixed }
  return given || !isBlank(fields) ? fields : null
}
const isBlank = (content: unknown) =>
  isRecord(content) && !(content instanceof File) && Object.keys(content).length === 0

const member = (value: unknown, name: string) => lookUp(asRecord(value), name)

const withMember = (fields: Fields, [name = '', ...inner]: string[], value: string): Fields => ({
  ...fields,
  [name]: inner.length > 0 ? withMember(asRecord(member(fields, name)), inner, value) : value,
})
