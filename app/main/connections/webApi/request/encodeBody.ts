import { asRecord, isRecord } from '../../../../shared/isRecord'
import { lookUp } from '../../../../shared/lookUp'
import { jsonBody } from '../../../platform/webRequest'
import { isJson, type RequestBody } from '../../connection/inputs/requestBody'
import { argumentPairs } from './argumentPairs'
import { valueText } from './valueText'

/** The content of a body as it is sent. */
export const encodeBody = (
  content: unknown,
  { mediaType, encoding }: Pick<RequestBody, 'mediaType' | 'encoding'>,
) => {
  if (content instanceof File) return content
  if (isRecord(content) && mediaType === 'multipart/form-data') return multipartBody(content)
  if (isRecord(content) && mediaType === 'application/x-www-form-urlencoded') {
    const fields = Object.entries(content).flatMap(([name, value]) => {
      // A service would take it for the word "null".
      if (value === null) return []
      const writing = asRecord(lookUp(encoding, name))
      const isSaid = 'style' in writing || 'explode' in writing
      return isSaid || isPlainList(value)
        ? argumentPairs(name, value, writing)
        : [[name, valueText(value)]]
    })
    return new URLSearchParams(fields).toString()
  }
  const isText = typeof content === 'string' && !isJson(mediaType)
  return isText ? content : jsonBody(content)
}

/** Services take the items of such a list one by one, as in a query. A list of records they read as JSON. */
const isPlainList = (value: unknown) =>
  Array.isArray(value) && value.every((item) => typeof item !== 'object')

const multipartBody = (fields: Record<string, unknown>) => {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) {
    for (const item of [value].flat()) {
      if (item instanceof File) form.append(name, item)
      else if (item !== undefined && item !== null) form.append(name, valueText(item))
    }
  }
  return form
}
