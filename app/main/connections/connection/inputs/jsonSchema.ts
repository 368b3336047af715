import { asRecord } from '../../../../shared/isRecord'

export type Schema = Record<string, unknown>

export const propertiesOf = ({ properties }: Schema) => asRecord(properties)

export const requiredOf = ({ required }: Schema): string[] =>
  Array.isArray(required) ? required.filter((name) => typeof name === 'string') : []
