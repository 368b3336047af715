import { asRecord, isRecord } from '../../../../shared/isRecord'
import type { ApiOperation } from '../operations/apiOperations'
import { propertiesOf, type Schema } from './jsonSchema'

/** The first form in which an operation takes its body. Null when it has none. */
export const requestBody = ({ body }: Pick<ApiOperation, 'body'>) => {
  if (!body) return null
  const [mediaType = 'application/json', form] = Object.entries(asRecord(body.content))[0] ?? []
  const { schema } = asRecord(form)
  return {
    mediaType,
    schema: isRecord(schema) ? schema : { type: 'object' },
    isRequired: body.required === true,
  }
}

/** Fields with only one value, by which some services tell operations apart. The program fills them. */
export const fixedFields = (schema: Schema): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(propertiesOf(schema)).flatMap(([name, field]) =>
      isRecord(field) && 'const' in field ? [[name, field.const]] : [],
    ),
  )
