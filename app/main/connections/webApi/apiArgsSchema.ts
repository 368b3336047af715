import { textOf } from '../../../shared/definitions'
import { asRecord, isRecord } from '../../../shared/isRecord'
import type { Auth } from '../auth'
import { propertiesOf, requiredOf, type Schema } from '../jsonSchema'
import type { ApiOperation, Parameter } from './apiOperations'
import { type FileField, fileFields } from './fileFields'
import { fixedFields, requestBody } from './requestBody'
import { isReserved } from './reservedParameters'

const FILE_INPUT_NOTE =
  'A file on this computer: its full path (starting with / or ~/, or a drive letter on Windows). The app reads the file and sends its contents - never write the contents yourself.'

/** What a model is asked for when it calls an operation of a web API. It reads this as text, in this order. */
export const apiArgsSchema = (connection: Auth, operation: ApiOperation) => {
  const { parameters } = operation
  const inputs = parameters.map((parameter): [string, Schema] => [
    parameter.name,
    parameterInput(parameter),
  ])
  const required = parameters
    .filter((parameter) => parameter.required === true && !isReserved(connection, parameter))
    .map(({ name }) => name)
  const body = requestBody(operation)
  if (body) {
    const schema = withoutFilled(body.schema, connection)
    inputs.push(['body', fileFields(operation).reduce(withPath, schema)])
    if (body.isRequired) required.push('body')
  }
  return {
    type: 'object',
    properties: Object.fromEntries(inputs),
    required: [...new Set(required)],
    additionalProperties: false,
  }
}

const parameterInput = ({ schema, description }: Parameter): Schema => ({
  ...(isRecord(schema) ? schema : { type: 'string' }),
  ...(textOf(description) ? { description } : {}),
})

/** Without what the program fills itself. */
const withoutFilled = (schema: Schema, { auth, authParam }: Auth) => {
  const filled = Object.keys(fixedFields(schema)).map((name) => [name])
  if (auth === 'body' && authParam) filled.push(authParam.split('.'))
  return filled.reduce(withoutField, schema)
}

/** With the path of a file in place of its contents. */
const withPath = (schema: Schema, { name, many }: FileField) => {
  const properties = propertiesOf(schema)
  if (!Object.hasOwn(properties, name)) return schema
  const described = textOf(asRecord(properties[name]).description)
  const note = described && ` The service describes it as: ${described}`
  const path = { type: 'string', description: FILE_INPUT_NOTE + note }
  const input = many ? { type: 'array', items: path } : path
  return { ...schema, properties: { ...properties, [name]: input } }
}

/** The field may lie within others. */
const withoutField = (schema: Schema, [name = '', ...inner]: string[]): Schema => {
  const properties = propertiesOf(schema)
  if (!Object.hasOwn(properties, name)) return schema
  const { [name]: field, ...others } = properties
  if (inner.length > 0) {
    const smaller = isRecord(field) ? withoutField(field, inner) : field
    return { ...schema, properties: { ...properties, [name]: smaller } }
  }
  const required = requiredOf(schema).filter((other) => other !== name)
  return { ...schema, properties: others, ...('required' in schema && { required }) }
}
