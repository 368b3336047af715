import { asRecord, isRecord } from '../../../../shared/isRecord'

export type Schema = Record<string, unknown>

export const propertiesOf = ({ properties }: Schema) => asRecord(properties)

/** The keywords for schemas that all have to fit, and for those of which one is enough. */
const SHAPES = ['allOf', 'anyOf', 'oneOf']
export const shapesOf = (schema: Schema) =>
  SHAPES.flatMap((name) => schema[name] ?? []).filter(isRecord)

/** A schema with each of its shapes changed. */
export const withShapes = (schema: Schema, change: (shape: Schema) => Schema): Schema => {
  const shapes = SHAPES.flatMap((name) => {
    const list = schema[name]
    if (!Array.isArray(list)) return []
    return [[name, list.map((shape) => (isRecord(shape) ? change(shape) : shape))]]
  })
  return { ...schema, ...Object.fromEntries(shapes) }
}

export const requiredOf = ({ required }: Schema): string[] =>
  Array.isArray(required) ? required.filter((name) => typeof name === 'string') : []
