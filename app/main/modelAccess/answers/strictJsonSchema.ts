import { z } from 'zod'
import { isRecord } from '../../../shared/isRecord'

type JsonSchema = Record<string, unknown>

/** Keywords that strict function calling refuses. The call is checked for them when it comes back. */
export const STRICT_UNSUPPORTED_KEYS: readonly string[] = [
  '$schema',
  'minLength',
  'maxLength',
  'minimum',
  'maximum',
  'pattern',
  'format',
]

/** The parameters of a strict function tool that takes these fields. */
export const toStrictParameters = (
  fields: z.ZodRawShape,
): { type: 'object'; [keyword: string]: unknown } => {
  const { properties, required } = z.toJSONSchema(z.object(fields))
  return { type: 'object', ...toStrictObject({ properties, required }) }
}

/** A schema, or any part of one, as strict function calling takes it. */
export const toStrictJsonSchema = (node: unknown): unknown => {
  if (Array.isArray(node)) return node.map(toStrictJsonSchema)
  return isRecord(node) ? toStrictObject(node) : node
}

/** All properties are required, and the optional ones nullable. */
const toStrictObject = ({ properties, required, ...keywords }: JsonSchema): JsonSchema => {
  const strict: JsonSchema = {}
  for (const [keyword, value] of Object.entries(keywords)) {
    if (STRICT_UNSUPPORTED_KEYS.includes(keyword)) continue
    strict[keyword === 'oneOf' ? 'anyOf' : keyword] = toStrictJsonSchema(value)
  }
  if (!isRecord(properties)) return strict

  const requiredNames = Array.isArray(required) ? required : []
  const strictProperties = Object.entries(properties).map(([name, property]) => {
    const strictProperty = toStrictJsonSchema(property)
    return [name, requiredNames.includes(name) ? strictProperty : asNullable(strictProperty)]
  })
  return {
    ...strict,
    properties: Object.fromEntries(strictProperties),
    required: Object.keys(properties),
    additionalProperties: false,
  }
}

/** Makes a schema take null too. */
export const asNullable = (schema: unknown) => {
  if (!isRecord(schema) || !schema.type) return { anyOf: [schema, { type: 'null' }] }
  const { type, enum: values } = schema
  if (Array.isArray(type)) {
    return type.includes('null') ? schema : { ...schema, type: [...type, 'null'] }
  }
  const nullable = { ...schema, type: [type, 'null'] }
  return Array.isArray(values) && !values.includes(null)
    ? { ...nullable, enum: [...values, null] }
    : nullable
}
