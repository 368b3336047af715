import type { RequestPreview } from '../../../../shared/records/runStage'
import { maskKeys } from '../../../platform/keysInTexts'
import type { ApiRequest } from './buildApiRequest'

/** A request as the user sees it before it is sent: all of it but the keys. */
export const previewRequest = (
  { url, method, headers, body }: ApiRequest,
  keys: string[],
): RequestPreview => {
  const masked = (text: string) => maskKeys(text, keys)
  const shown = Object.entries(headers).filter(([name]) => name !== 'accept')
  const isForm = body instanceof FormData
  if (isForm) shown.push(['content-type', 'multipart/form-data'])
  const text = bodyText(body)
  return {
    method,
    url: masked(url),
    headers: Object.fromEntries(shown.map(([name, value]) => [name, masked(value)])),
    body: text === null ? null : masked(text),
  }
}

const bodyText = (body: ApiRequest['body']) => {
  if (body instanceof FormData) return JSON.stringify(fieldsOf(body))
  return body instanceof File ? body.name : body
}

const fieldsOf = (form: FormData) =>
  Object.fromEntries(
    [...new Set(form.keys())].map((name) => {
      const values = form.getAll(name)
      return [name, values.length === 1 ? values[0] : values]
    }),
  )
